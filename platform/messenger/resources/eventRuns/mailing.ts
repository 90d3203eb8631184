/*
 * Plays the organiser in its direct chats. For a run under way a loop invites imported guests one
 * by one and asks those who attended for feedback, waiting before each round. Answers come back
 * another way, through the posted event: a message to the organiser is matched against what it has
 * asked and changes the stored recipient, or else brings an offer to open the event page. Both
 * sides work on the same stored runs, so a recipient is marked before the question goes out.
 */
import { setTimeout as sleep } from "node:timers/promises";
import { userById } from "../../accounts/users.ts";
import { tellConversation } from "../../chats/announcements.ts";
import { addConversation, canSend, peerOf, seatIn } from "../../chats/membership.ts";
import { type MessageContent, postMessage } from "../../chats/posting.ts";
import type { Messenger } from "../../messenger.ts";
import type { Conversation, User } from "../../organisation.ts";
import { isMadeUpAndAway } from "../../sample/playedPeople.ts";
import { ORGANISER_KEY, runOfChat, type StoredRecipient, type StoredRun, type StoredRuns } from "./storedRuns.ts";
import { invitationText } from "./workflow.ts";

const STEP_MS = 900;
/**
 * The lookahead wants no letter after the word, so "да, буду" agrees and "дача" does not. A word
 * boundary would not do here, since it does not count Cyrillic letters as parts of a word.
 */
const YES = /^(да|пойду|приду|буду)(?!\p{L})/iu;
const NO = /^(нет|не)(?!\p{L})/iu;
/**
 * Picked by the guest's place in the list: the fifth guest gets the first answer again. YES or NO
 * has to recognise each of them.
 */
const MADE_UP_ANSWERS = ["Да, буду!", "Приду с удовольствием", "Нет, в этот день я в отъезде", "Да"];

/**
 * The organiser's side of its direct chats: it invites, reads the answers and asks for feedback.
 * Gives the function that sets a run going, to be called whenever it may have new work.
 */
export function startMailing(messenger: Messenger, runs: StoredRuns): (run: StoredRun) => void {
  const { organisation, settings, closing } = messenger;
  const playing = new Set<StoredRun>();
  // With ref false a waiting timer does not keep the process alive.
  const pause = () => sleep(STEP_MS * settings.answerPace, undefined, { ref: false });
  const isUnderWay = (run: StoredRun) => runs.has(run.id) && run.status === "running" && !run.paused;

  function directChat(run: StoredRun, user: User): Conversation {
    const held = organisation.conversations.get(user.directChatIds.get(run.organiserId) ?? "");
    if (held) return held;
    // A new chat goes into the same space as the chat that the run belongs to.
    const { spaceId } = organisation.conversations.get(run.conversationId) ?? {};
    const chat = addConversation(organisation, { type: "dm", spaceId }, [
      userById(organisation, run.organiserId),
      user,
    ]);
    tellConversation(messenger, seatIn(organisation, chat.id, user.id), "conversation.created");
    return chat;
  }

  function say(chat: Conversation, speakerId: string, content: MessageContent): void {
    const seat = seatIn(organisation, chat.id, speakerId);
    // Checked at the moment of sending, since a wait often lies before it, in which the server may
    // have begun to close.
    if (!closing.aborted && canSend(seat)) postMessage(messenger, seat, content);
  }

  /** Made-up colleagues answer by themselves. */
  async function ask(run: StoredRun, user: User, question: string, madeUpAnswer: string): Promise<void> {
    const chat = directChat(run, user);
    say(chat, run.organiserId, { body: question });
    await pause();
    // The made-up answer is posted like any other message, so it too reaches takeAnswer through
    // the posted event.
    if (isMadeUpAndAway(messenger, user)) say(chat, user.id, { body: madeUpAnswer });
  }

  async function play(run: StoredRun): Promise<void> {
    const isDue = ({ userId, state, attended, feedback }: StoredRecipient) =>
      userId && (state === "imported" || (attended && !feedback && run.approved?.asksForFeedback));
    for (;;) {
      await pause();
      // The search begins afresh each round, so guests uploaded or resolved meanwhile are found.
      const recipient = run.recipients.find(isDue);
      // Checked again after the wait, during which the run may have been paused, cancelled or
      // deleted. With nobody due the loop ends, and new work needs another call of setGoing.
      if (closing.aborted || !isUnderWay(run) || !run.approved || !recipient?.userId) return;
      const user = userById(organisation, recipient.userId);
      if (recipient.state === "imported") {
        // Marked before asking: takeAnswer passes over imported guests, and the answer may arrive
        // while ask still waits.
        recipient.state = "invited";
        const answer = MADE_UP_ANSWERS[run.recipients.indexOf(recipient) % MADE_UP_ANSWERS.length] ?? "";
        await ask(run, user, invitationText(run.approved, recipient.firstName || user.firstName), answer);
      } else {
        // An empty object means asked and not yet answered. It keeps the guest from being asked
        // twice and is what takeAnswer looks for.
        recipient.feedback = {};
        await ask(run, user, `Спасибо, что пришли! Как вам «${run.approved.title}»?`, "Коротко и по делу, спасибо");
      }
      messenger.changed();
    }
  }

  /** What the organiser replies, when the text answers one of its questions. An open question comes first. */
  function takeAnswer(organiserId: string, userId: string, text: string): string | undefined {
    const asked = [...runs.values()]
      .filter((run) => run.organiserId === organiserId && run.status === "running")
      .flatMap((run) => run.recipients.map((recipient) => ({ run, recipient })))
      .filter(({ recipient }) => recipient.userId === userId && recipient.state !== "imported");
    const [agrees, declines] = [YES.test(text), NO.test(text)];
    const invited = asked.findLast(({ recipient }) => recipient.state === "invited");
    // An open invitation takes a yes or no first. Other words fall through to an open feedback
    // question, which takes any text that is not empty.
    if (invited && (agrees || declines)) return register(invited.run, invited.recipient, agrees);
    const feedback = asked.map(({ recipient }) => recipient.feedback).findLast((wanted) => wanted && !wanted.text);
    if (feedback && text) {
      feedback.text = text;
      return "Спасибо за отзыв!";
    }
    // With no question open, a plain yes or no changes an earlier answer, in the latest of the
    // runs.
    const latest = asked.at(-1);
    return latest && (agrees || declines) ? register(latest.run, latest.recipient, agrees) : undefined;
  }

  function register(run: StoredRun, recipient: StoredRecipient, agrees: boolean): string {
    // The guest is left out of the count, so saying yes again keeps the seat.
    const others = run.recipients.filter((other) => other !== recipient);
    // With 5 seats and 5 others registered there is no room. When one of those 5 declines, 4
    // others remain, so there is room and the first who waits gets the seat.
    const hasRoom = others.filter(({ state }) => state === "registered").length < (run.approved?.seats ?? Infinity);
    recipient.state = agrees ? (hasRoom ? "registered" : "waitlisted") : "declined";
    if (agrees) return hasRoom ? "Записал вас. До встречи!" : "Места закончились: вы в листе ожидания.";
    const next = hasRoom ? others.find(({ state }) => state === "waitlisted") : undefined;
    if (next?.userId) {
      next.state = "registered";
      const body = `Освободилось место: вы записаны на «${run.approved?.title}».`;
      say(directChat(run, userById(organisation, next.userId)), run.organiserId, { body });
    }
    return "Жаль! Если планы изменятся, напишите «да».";
  }

  // Gives the chat a draft run if it has none yet, as runOfChat makes one when needed.
  function offerPanel(chat: Conversation, organiserId: string): MessageContent {
    return {
      body: "Опишите мероприятие в заметках и загрузите список участников, а приглашения разошлю я.",
      metadata: {
        event_organizer_ui_action: "open_start_panel",
        event_run_id: runOfChat(runs, chat.id, organiserId).id,
      },
    };
  }

  function setGoing(run: StoredRun): void {
    // A second loop for the same run would send its messages at twice the pace, so a run being
    // played is left alone.
    if (playing.has(run) || !isUnderWay(run)) return;
    playing.add(run);
    play(run)
      .catch((error: unknown) => console.error("An event's mailing has stopped", error))
      .finally(() => playing.delete(run));
  }

  messenger.happenings.on("posted", (chat, { senderId, body }) => {
    const member = chat.members.get(senderId);
    // The sender's counterpart has to be an organiser, so the organiser's own messages to people
    // set off no reply.
    const organiser = member && peerOf({ conversation: chat, member })?.user;
    if (organiser?.controllerKey !== ORGANISER_KEY) return;
    // The recipient's state changes at once; the reply is what waits.
    const reply = takeAnswer(organiser.id, senderId, body.trim());
    const content = reply ? { body: reply } : offerPanel(chat, organiser.id);
    pause()
      .then(() => say(chat, organiser.id, content))
      .catch((error: unknown) => console.error("The organiser could not answer", error));
  });

  // Takes up the runs that are already under way when the mailing is made.
  runs.forEach(setGoing);
  return setGoing;
}
