import { setTimeout as sleep } from "node:timers/promises";
import { canSend, findSeat, peerOf } from "../../chats/membership.ts";
import type { Caller } from "../../http/router.ts";
import type { Messenger } from "../../messenger.ts";
import type { Conversation, StoredMessage } from "../../organisation.ts";
import { PEOPLE } from "../../sample/facts.ts";
import { isPlayedInCalls } from "../../sample/playedPeople.ts";
import { searchForm } from "../../searchForm.ts";
import { joinCall, leaveCall, placeCall } from "./callCourse.ts";
import { joinedEndpoint, liveCalls, takesPart } from "./storedCall.ts";

const ANSWER_PAUSE_MS = 2000;
/** Long enough for her to write back first. */
const RING_PAUSE_MS = 4000;

/** Whether Марина is played in calls. */
function isPlayed(messenger: Messenger): boolean {
  const marina = messenger.organisation.users.get(PEOPLE.marina.id);
  return marina !== undefined && isPlayedInCalls(messenger, marina);
}

/** Whether this message makes Марина ring its sender. */
export function asksToRing(messenger: Messenger, conversation: Conversation, message: StoredMessage): boolean {
  const isToHer = conversation.type === "dm" && conversation.members.has(PEOPLE.marina.id);
  const asks = /(?<!\p{L}|не )(позвони|перезвони|набери)(те)?(?!\p{L})/u.test(searchForm(message.body));
  return isToHer && message.senderId !== PEOPLE.marina.id && asks && isPlayed(messenger);
}

/** So that one person alone can try calls, Марина answers them, and rings when she is asked to. */
export function callingColleague(messenger: Messenger): void {
  const { organisation, happenings, realtime, settings } = messenger;
  const user = organisation.users.get(PEOPLE.marina.id);
  if (!user) return;
  const marina: Caller = { user, sessionId: "", deviceId: "made-up" };

  function after(milliseconds: number, act: () => void): void {
    sleep(milliseconds * settings.answerPace, undefined, { ref: false })
      .then(() => isPlayed(messenger) && act())
      .catch((error: unknown) => console.error("A made-up person failed in a call", error));
  }

  happenings.on("rung", (call, callee) => {
    if (callee !== user) return;
    after(ANSWER_PAUSE_MS, () => {
      if (call.participants.get(user.id)?.state === "ringing") joinCall(messenger, call, marina, true);
    });
  });

  happenings.on("posted", (conversation, message) => {
    if (!asksToRing(messenger, conversation, message)) return;
    after(RING_PAUSE_MS, () => {
      const seat = findSeat(organisation, conversation.id, user.id);
      const callee = seat && canSend(seat) ? peerOf(seat)?.user : undefined;
      if (!callee || liveCalls(messenger).some((call) => takesPart(call, user.id))) return;
      placeCall(messenger, marina, { conversationId: conversation.id, kind: "video", callee });
    });
  });

  realtime.presence.on("changed", (userId) => {
    if (userId !== user.id) return;
    for (const call of liveCalls(messenger)) {
      const endpoint = joinedEndpoint(call, marina);
      if (endpoint) leaveCall(messenger, call, endpoint);
    }
  });
}
