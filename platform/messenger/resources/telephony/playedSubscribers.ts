/*
 * Plays the far end of telephone calls with timers. When a guest is rung, it joins the call after
 * a pause; when a number is newly tied to a user, a made-up caller rings that user through an
 * ordinary phone chat. Both go through one delay helper, and both look at the state again once the
 * delay is over.
 */
import { setTimeout as sleep } from "node:timers/promises";
import type { Messenger } from "../../messenger.ts";
import type { StoredSpace, User } from "../../organisation.ts";
import { canPlayCalls } from "../../sample/playedPeople.ts";
import { joinCall, placeCall } from "../calls/callCourse.ts";
import { liveCalls, takesPart } from "../calls/storedCall.ts";
import { openPhoneChat } from "./phoneChats.ts";

const PICK_UP_MS = 4000;
const DIAL_MS = 6000;
const TELEPHONE = { sessionId: "", deviceId: "telephone" };
/**
 * Already in the form that dialling produces, so repeated calls find the same chat.
 */
const CALLER_NUMBER = "+78152550177";

/** No telephone network is reached: at every number somebody picks up after a few rings. */
export function playedSubscribers(messenger: Messenger): void {
  messenger.happenings.on("rung", (call, callee) => {
    if (!callee.isGuest) return;
    after(messenger, PICK_UP_MS, () => {
      // The call may have ended or been answered during the pause.
      if (call.participants.get(callee.id)?.state !== "ringing") return;
      joinCall(messenger, call, { user: callee, ...TELEPHONE }, false);
    });
  });
}

/** Somebody dials a number that was just given to this user, so that one hears whom it rings. */
export function tryNewNumber(messenger: Messenger, space: StoredSpace, user: User): void {
  after(messenger, DIAL_MS, () => {
    const isBusy = liveCalls(messenger).some((call) => takesPart(call, user.id));
    // Without an open socket nobody would hear it ring.
    if (isBusy || messenger.realtime.socketCount(user.id) === 0) return;
    const { conversation, subscriber } = openPhoneChat(messenger, space, user, CALLER_NUMBER);
    const details = { conversationId: conversation.id, kind: "audio", callee: user } as const;
    placeCall(messenger, { user: subscriber, ...TELEPHONE }, details);
  });
}

function after(messenger: Messenger, milliseconds: number, act: () => void): void {
  // The pace scales each delay, and 0 removes it. An unreferenced timer does not keep the process
  // alive.
  sleep(milliseconds * messenger.settings.answerPace, undefined, { ref: false })
    .then(() => canPlayCalls(messenger) && act())
    .catch((error: unknown) => console.error("A telephone could not be played", error));
}
