/*
 * Connects the office bot to the messenger: routes give clients its commands, its keyboard and the
 * outcome of a pressed button, and a listener answers messages posted in chats where the bot has a
 * seat. What the bot says is decided by officeReply and officeCallback, which share one state of
 * bookings and passes. Keyboards are not stored apart: they are found again by searching the
 * conversation's messages from the newest back.
 */
import { setTimeout as sleep } from "node:timers/promises";
import type { BotCommands, BotComposerMarkup, BotComposerState } from "../../../../client/records/botKeyboard.ts";
import { announceChange } from "../../chats/changes.ts";
import { isVisibleTo, visibleMessage } from "../../chats/history.ts";
import { canSend, findSeat, isGroup, requireRight, seatIn, type Seat } from "../../chats/membership.ts";
import { messageRecord } from "../../chats/messageRecord.ts";
import { postMessage } from "../../chats/posting.ts";
import { markRead } from "../../chats/reading.ts";
import { Refusal } from "../../http/replies.ts";
import type { SignedRequest } from "../../http/router.ts";
import type { Messenger } from "../../messenger.ts";
import type { Organisation, StoredMessage } from "../../organisation.ts";
import { PEOPLE } from "../../sample/facts.ts";
import { botMessage, composerMarkupOf, offersCallback, type ComposerMarkup } from "./botMessage.ts";
import { OFFICE_COMMANDS, officeCallback, officeReply, type OfficeState } from "./officeBot.ts";
import { OFFICE_BOT } from "./sampleBot.ts";

const ANSWER_MS = 400;

/** The bridge to connected bots, with one bot behind it. */
export function bots(messenger: Messenger): void {
  const { organisation, settings } = messenger;
  const office = messenger.keep("officeBot", (): OfficeState => ({
    bookings: new Map([["Байкал, 11:00", PEOPLE.marina.id]]),
    passes: new Map(),
  }));
  const askedSeat = ({ query, user }: SignedRequest) =>
    seatIn(organisation, query.get("conversation_id") ?? "", user.id);

  async function answer(seat: Seat, question: StoredMessage): Promise<void> {
    // The pace scales the delay, so 0.5 makes it 200 ms. With `ref: false` a waiting answer does
    // not keep the process running.
    await sleep(ANSWER_MS * settings.answerPace, undefined, { ref: false });
    // Checked after the wait, since the messenger may have begun to close or the question may have
    // been deleted meanwhile.
    if (messenger.closing.aborted || question.deleted) return;
    markRead(messenger, seat, question.createdAt);
    postMessage(messenger, seat, {
      ...botMessage(officeReply(office, question.senderId, question.body)),
      replyToId: isGroup(seat.conversation) ? question.id : undefined,
    });
  }

  messenger.route("GET /v1/telegram/commands", (request): BotCommands[] =>
    hasBot(askedSeat(request)) ? [{ username: OFFICE_BOT.username, commands: OFFICE_COMMANDS }] : [],
  );

  messenger.route("GET /v1/telegram/composer", (request): BotComposerState => {
    const seat = askedSeat(request);
    if (!hasBot(seat)) return {};
    // Keyboards and forced replies are searched for separately, so a newer question does not hide
    // the keyboard that was set before it.
    const keyboard = latestMarkup(organisation, seat, (markup) => !markup.force_reply);
    const force = latestMarkup(organisation, seat, (markup) => Boolean(markup.force_reply));
    // The newest markup may be a `remove_keyboard`, which has no keyboard. It still ends the
    // search, so the result is undefined and not some older keyboard.
    return { keyboard: keyboard?.markup.keyboard && keyboard, force };
  });

  messenger.route("POST /v1/telegram/callback", ({ body, user }) => {
    const seat = seatIn(organisation, body.text("conversation_id"), user.id);
    const message = visibleMessage(organisation, seat, body.text("message_id"));
    requireRight(canSend(seat));
    // The data has to be on one of the message's present buttons. As a press can rewrite the
    // message, a late press on a button that has since gone is refused with 409.
    if (!hasBot(seat) || !offersCallback(message, body.text("data"))) {
      throw new Refusal(409, "callback_expired", "Эта кнопка больше не действует.");
    }
    const { speech, ...answered } = officeCallback(office, user.id, body.text("data"));
    // Body and parts are replaced on the stored message itself before the change is announced.
    // Without a speech the message stays as it was.
    if (speech) announceChange(messenger, seat.conversation, Object.assign(message, botMessage(speech)));
    return answered;
  });

  messenger.happenings.on("posted", (conversation, message) => {
    const seat = findSeat(organisation, conversation.id, OFFICE_BOT.id);
    // Virtual senders are passed over, and the bot is one itself; otherwise it would reply to its
    // own messages.
    if (!settings.answers || !seat || !canSend(seat) || organisation.users.get(message.senderId)?.isVirtual) return;
    const isAnswered = organisation.messages.get(message.replyToId ?? "")?.senderId === OFFICE_BOT.id;
    // In a group the bot speaks up only for a command or for a reply to one of its own messages.
    if (isGroup(conversation) && !isAnswered && !message.body.startsWith("/")) return;
    // Nobody waits for the answer, so its failure has to be caught here or it would be an
    // unhandled rejection.
    answer(seat, message).catch((error: unknown) => console.error("The bot could not answer", error));
  });
}

function hasBot({ conversation }: Seat): boolean {
  return conversation.members.has(OFFICE_BOT.id);
}

/** In a group a keyboard or a question is for the person whom the bot answered. */
function latestMarkup(
  organisation: Organisation,
  seat: Seat,
  counts: (markup: ComposerMarkup) => boolean,
): BotComposerMarkup | undefined {
  const { conversation, member } = seat;
  let answered = false;
  for (const message of conversation.messages.toReversed()) {
    const markup = composerMarkupOf(message);
    // A message that replies to nothing, or to a message that cannot be found, counts as meant for
    // whoever is asking.
    const addressee = organisation.messages.get(message.replyToId ?? "")?.senderId ?? member.user.id;
    if (markup && counts(markup) && addressee === member.user.id && isVisibleTo(member, message)) {
      return { message: messageRecord(organisation, seat, message), markup, answered };
    }
    // Set after the check, so it tells whether the user has written anything newer than the markup
    // that is returned.
    answered ||= message.senderId === member.user.id;
  }
  return undefined;
}
