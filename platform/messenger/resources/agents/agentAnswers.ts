/*
 * Makes agents speak in chats by listening to two events. When members join, the new agents among
 * them greet; when a person posts, the agents addressed plan an answer and stream it as thinking,
 * steps and text. Both paths choose their agents through speakersIn, run in the background after a
 * short pause, and log their failures through report. The plan depends only on the agent's
 * settings, the library of its space and the words of the question.
 */
import type { AgentSkill } from "../../../../client/records/agent.ts";
import { canSend, isGroup, type Seat } from "../../chats/membership.ts";
import { postMessage } from "../../chats/posting.ts";
import { markRead } from "../../chats/reading.ts";
import type { Messenger } from "../../messenger.ts";
import type { Conversation, StoredMessage } from "../../organisation.ts";
import { searchForm } from "../../searchForm.ts";
import { openAnswerStream, pause } from "../assistants/answerStream.ts";
import type { Answer } from "../assistants/scriptedAnswer.ts";
import { offerOf, type Libraries, type Offer } from "./library.ts";
import { isAgent, type AgentUser } from "./storedAgent.ts";

const STEP_MS = 500;
const QUOTE_LENGTH = 600;

/** Agents greet and answer. No model stands behind them: an answer shows which of their settings it would follow. */
export function agentAnswers(messenger: Messenger, libraries: Libraries): void {
  const { organisation, settings } = messenger;

  /** A bot's program would speak for it. */
  function speakersIn(conversation: Conversation): { seat: Seat; user: AgentUser }[] {
    const speakers = [];
    // With answers switched off the loop has nobody to go through, which silences greetings and
    // answers alike.
    for (const member of settings.answers ? conversation.members.values() : []) {
      const { user } = member;
      if (!isAgent(user) || user.agent.settings.telegram) continue;
      if (canSend({ conversation, member })) speakers.push({ seat: { conversation, member }, user });
    }
    return speakers;
  }

  async function greet(seat: Seat, body: string): Promise<void> {
    await pause(messenger, 300);
    // Closing may have begun during the pause, so it is checked after it.
    if (!messenger.closing.aborted) postMessage(messenger, seat, { body });
  }

  async function answer(seat: Seat, user: AgentUser, question: StoredMessage): Promise<void> {
    await pause(messenger, 300);
    // A question deleted during the pause is neither marked as read nor answered.
    if (question.deleted || messenger.closing.aborted) return;
    markRead(messenger, seat, question.createdAt);
    const { show_thinking, show_work_progress } = user.agent.settings;
    // Planned after the pause, so a change of settings made in the meantime already counts.
    const { thinking, steps = [], text } = plannedAnswer(user, offerOf(libraries, user.agent.spaceId), question.body);
    // In a group the answer is tied to its question, since others may write in between; a direct
    // chat needs no such link.
    const stream = openAnswerStream(messenger, seat, isGroup(seat.conversation) ? question.id : undefined);
    // Only an explicit false hides the thinking, and likewise the steps below: an agent that never
    // set the switch shows them.
    if (thinking && show_thinking !== false) await stream.write("thinking", thinking);
    for (const step of show_work_progress === false ? [] : steps) {
      stream.add({ type: "status", text: step });
      await pause(messenger, STEP_MS);
    }
    await stream.write("text", text);
    stream.complete();
  }

  // Agents already in the chat stay silent when others join. The greeting is not awaited, so its
  // failure has to be caught here or it would be an unhandled rejection.
  messenger.happenings.on("joined", (conversation, newcomers) => {
    for (const { seat, user } of speakersIn(conversation)) {
      const greeting = user.agent.settings.greeting_message;
      if (greeting && newcomers.includes(user)) greet(seat, greeting).catch(report);
    }
  });

  messenger.happenings.on("posted", (conversation, message) => {
    // Agents do not react to virtual senders; otherwise two of them in one group could answer each
    // other without end.
    if (organisation.users.get(message.senderId)?.isVirtual) return;
    for (const { seat, user } of speakersIn(conversation)) {
      // A direct chat always addresses the agent. In a group, "mentioned_only" requires a mention
      // or a reply to one of its messages, and any other or unset mode takes every message.
      const isAddressed =
        !isGroup(conversation) ||
        user.agent.settings.trigger_mode !== "mentioned_only" ||
        message.mentions.some(({ userId }) => userId === user.id) ||
        organisation.messages.get(message.replyToId ?? "")?.senderId === user.id;
      // A scripted agent still greets, but gets no planned answer here.
      if (isAddressed && !user.agent.isScripted) answer(seat, user, message).catch(report);
    }
  });
}

function plannedAnswer({ firstName, agent: { settings } }: AgentUser, offer: Offer, question: string): Answer {
  // Handing over to a person comes before skills, and returns text alone, with no thinking or
  // steps.
  if (settings.human_in_loop_enabled && /оператор|позови|человек/.test(searchForm(question))) {
    return { text: settings.human_in_loop_message || "Чат передан сотруднику." };
  }
  // A skill must be both chosen by the agent and still on offer, so an id whose skill is gone or
  // disabled drops out quietly.
  const skills = offer.skills.filter(({ id, status }) => status !== "disabled" && settings.skill_ids?.includes(id));
  const skill = fittingSkill(skills, question);
  // Joins the tools the skill requires with those the agent chose; the set keeps a tool named in
  // both from showing up twice.
  const toolIds = new Set([...(skill?.required_tool_ids ?? []), ...(settings.tool_ids ?? [])]);
  const tools = offer.tools.filter(({ id }) => toolIds.has(id));
  const servers = offer.mcp_servers.filter(
    ({ id, status }) => status !== "disabled" && settings.mcp_server_ids?.includes(id),
  );
  // Parts that do not apply become false, undefined or empty, and are filtered out before joining,
  // so they leave no blank paragraphs.
  const paragraphs = [
    `Я **${firstName}**. ${settings.prompt ? `Действую по своей инструкции:\n\n${quote(settings.prompt)}` : "Инструкции у меня пока нет."}`,
    skill && `Для вашего вопроса беру навык **«${skill.title}»**.`,
    skill?.prompt_markdown && quote(skill.prompt_markdown),
    !skill && skills.length > 0 && `Мои навыки: ${skills.map(({ title }) => `«${title}»`).join(", ")}.`,
    "На пробном сервере нет языковой модели, поэтому я показываю, по каким правилам готовился бы ответ.",
  ];
  return {
    thinking: skill ? `К вопросу подходит навык «${skill.title}».` : "Особый навык не нужен, хватит инструкции.",
    steps: [...tools.map(({ title }) => `Инструмент «${title}»`), ...servers.map(({ title }) => `Сервер «${title}»`)],
    text: paragraphs.filter(Boolean).join("\n\n"),
  };
}

/** The first one that shares the stem of a long word with the question. */
function fittingSkill(skills: AgentSkill[], question: string): AgentSkill | undefined {
  // Five letters stand for a word to get past its endings: "сводка" becomes "сводк", which is also
  // found in "сводки". A question with only shorter words has no stems and fits no skill.
  const stems = (searchForm(question).match(/[\p{L}\d]{5,}/gu) ?? []).map((word) => word.slice(0, 5));
  return skills.find(({ title, description = "" }) =>
    stems.some((stem) => searchForm(`${title} ${description}`).includes(stem)),
  );
}

function quote(text: string): string {
  // Long text is cut to 600 characters and an ellipsis. The mark goes before each line, empty ones
  // too, so that a text of several paragraphs stays one quote.
  return (text.length > QUOTE_LENGTH ? `${text.slice(0, QUOTE_LENGTH)}…` : text).replace(/^/gm, "> ");
}

function report(error: unknown): void {
  console.error("An agent could not speak", error);
}
