/*
 * Opens a chat with a telephone number and, if the request wants it, a call in that chat. A
 * request's number is first brought to one spelling, then a usable line is demanded, and only
 * after that is the chat found or made. The person at the other end is a guest user created for
 * the number, so the ordinary conversation and call code can treat the number as a peer. The chat
 * opener and the line check are exported as well, for calls that do not begin at this route.
 */
import type { Call } from "../../../../client/records/call.ts";
import type { ConversationSummary } from "../../../../client/records/conversation.ts";
import { addUser } from "../../accounts/users.ts";
import { tellConversation } from "../../chats/announcements.ts";
import { addConversation, peerOf, seatIn } from "../../chats/membership.ts";
import { shippedFile } from "../../fileStore.ts";
import { Refusal } from "../../http/replies.ts";
import type { Messenger } from "../../messenger.ts";
import type { Conversation, StoredSpace, User } from "../../organisation.ts";
import { placeCall } from "../calls/callCourse.ts";
import { callRecord } from "../calls/callRecord.ts";
import { liveCalls, takesPart } from "../calls/storedCall.ts";
import { callerSpace, isSpaceManager } from "../spaces/spaceRules.ts";
import { canPlaceCalls, telephonyOf } from "./storedTelephony.ts";

export function phoneChats(messenger: Messenger): void {
  const { organisation } = messenger;

  messenger.route("POST /v1/telephony/conversations", (request): { conversation: ConversationSummary; call?: Call } => {
    const { user, body } = request;
    const space = callerSpace(organisation, request, body.text("space_id"));
    const number = dialled(body.text("phone_number_or_extension"));
    // Asked before the chat is opened, so a refusal leaves neither a new guest nor a new chat
    // behind. It applies even when no call is to start.
    requireLine(messenger, space, user, body.text("sip_account_id"));
    const { conversation, subscriber } = openPhoneChat(
      messenger,
      space,
      user,
      number,
      body.text("display_label").trim(),
    );
    if (!body.flag("start_call")) return { conversation };
    // A second press.
    const running = liveCalls(messenger).find((call) => takesPart(call, user.id) && takesPart(call, subscriber.id));
    const details = { conversationId: conversation.id, kind: "audio", callee: subscriber } as const;
    // A live call that has both the user and the subscriber in it is answered with again, so the
    // number is not rung twice.
    return { conversation, call: callRecord(messenger, running ?? placeCall(messenger, request, details), request) };
  });
}

/** The user's chat with a number, by which it is called again. */
export function openPhoneChat(messenger: Messenger, space: StoredSpace, user: User, number: string, label = "") {
  const { organisation } = messenger;
  // Both number and space must match, so one number has separate chats in two spaces. The
  // comparison is of exact text: callers must pass the number in its dialled form. Ids without a
  // stored conversation drop out through the empty array.
  const held = [...user.conversationIds]
    .flatMap((id) => organisation.conversations.get(id) ?? [])
    .find(({ phoneNumber, spaceId }) => phoneNumber === number && spaceId === space.id);
  // The label counts only when the chat is made; a chat that is found keeps the name it has.
  const chat = held ?? makeChat();
  const seat = seatIn(organisation, chat.id, user.id);
  seat.member.listed = true;
  const subscriber = peerOf(seat)?.user;
  if (!subscriber) throw new Refusal(404, "conversation_not_found", "Чат не найден.");
  return { conversation: tellConversation(messenger, seat, "conversation.created"), subscriber };

  // The guest bears the label, or the number itself when the label is empty. The isGuest flag is
  // also what the played subscribers go by when they pick up.
  function makeChat(): Conversation {
    const photo = shippedFile("resources/telephony/telephone.svg", "image/svg+xml");
    const owner = addUser(organisation, { isGuest: true, firstName: label || number, photo, photoVersion: 1 });
    const made = addConversation(organisation, { type: "telephony_dm", spaceId: space.id }, [user, owner]);
    // Written onto the very object that was added, not onto a copy, because the search above
    // recognises a chat by this field.
    return Object.assign(made, { phoneNumber: number });
  }
}

/** Refuses a call for which there is no line now. Chats without a telephone need none. */
export function requirePhoneLine(messenger: Messenger, { phoneNumber, spaceId }: Conversation, user: User): void {
  if (!phoneNumber) return;
  const space = messenger.organisation.spaces.get(spaceId ?? "");
  // The chat can outlast the membership, so the role is looked up anew. A space that no longer
  // exists ends in the same refusal.
  if (!space?.roles.has(user.id)) throw new Refusal(403, "forbidden", "Вы больше не участник этого пространства.");
  requireLine(messenger, space, user);
}

/** An account by which the user can call: the one named, else any. */
function requireLine(messenger: Messenger, space: StoredSpace, user: User, accountId = ""): void {
  const { settings, accounts } = telephonyOf(messenger, space);
  if (!settings?.enabled) {
    throw new Refusal(409, "telephony_disabled", "Телефония пространства выключена. Её включает администратор.");
  }
  // Without an account id the first filter lets every account through. Members may call only by an
  // account that is theirs, managers by anyone's.
  const isReady = accounts
    .filter(({ record }) => !accountId || record.id === accountId)
    .filter(({ record }) => record.user_id === user.id || isSpaceManager(space, user.id))
    .some((account) => canPlaceCalls(account, settings));
  if (isReady) return;
  throw new Refusal(409, "sip_account_unavailable", "SIP-аккаунт сейчас недоступен. Повторите звонок позже.");
}

/** As it is dialled, whatever stood between the digits. */
function dialled(text: string): string {
  // Separators go first, since the second pattern needs the digits side by side: "8 (999)
  // 123-45-67" becomes "89991234567" and then "+79991234567". An 8 not followed by exactly ten
  // digits stays, so a short extension such as 8123 is left alone.
  const number = text.replace(/[\s()-]/g, "").replace(/^8(?=\d{10}$)/, "+7");
  // One to twenty digits, stars or hashes after an optional plus; an empty text or a lone plus is
  // refused.
  if (/^\+?[\d*#]{1,20}$/.test(number)) return number;
  throw new Refusal(400, "invalid_number", "Такой номер набрать нельзя. Введите его цифрами, например +79991234567.");
}
