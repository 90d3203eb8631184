import { setTimeout as sleep } from "node:timers/promises";
import type { Caller } from "../../http/router.ts";
import type { Messenger } from "../../messenger.ts";
import type { User } from "../../organisation.ts";
import { CHATS, PEOPLE } from "../../sample/facts.ts";
import { canPlayCalls, isPlayedInCalls, PORTRAITS } from "../../sample/playedPeople.ts";
import { type Endpoint, joinedEndpoints } from "../calls/storedCall.ts";
import { enterConference, leaveConference, openSession } from "./conferenceCourse.ts";
import { askToComeIn, SAMPLE_GUEST_ID, sampleChatConference } from "./sampleConferences.ts";
import {
  type ConferenceSession,
  runningSession,
  runningSessions,
  storedConferences,
  type StoredConference,
} from "./storedConference.ts";

const FIRST_ANSWER_MS = 2000;
/** They come one after the other, as people do. */
const NEXT_ANSWER_MS = 1500;
const FAREWELL_MS = 3000;
const MINUTE = 60_000;

const DEVICE_ID = "made-up";
const STANDUP = [PEOPLE.ilya, PEOPLE.timur, PEOPLE.denis, PEOPLE.olga];

/** So that one person alone can try a meeting, some hold one already, and the others come when they are called. */
export function meetingColleagues(messenger: Messenger): void {
  const { organisation, happenings, realtime, settings } = messenger;

  function after(milliseconds: number, act: () => void): void {
    sleep(milliseconds * settings.answerPace, undefined, { ref: false })
      .then(() => !messenger.closing.aborted && act())
      .catch((error: unknown) => console.error("A made-up person failed in a meeting", error));
  }

  function bring(conference: StoredConference, user: User): void {
    const session = runningSession(conference);
    const caller: Caller = { user, sessionId: "", deviceId: DEVICE_ID };
    // Only Марина gives back what she hears: with all of them nobody would understand a word.
    const media = { videoEnabled: PORTRAITS.has(user.id), microphoneMuted: user.id !== PEOPLE.marina.id };
    if (session) enterConference(messenger, conference, session, caller, media);
  }

  function sendAway(isLeaving: (endpoint: Endpoint, session: ConferenceSession) => boolean): void {
    for (const conference of storedConferences(messenger).values()) {
      const session = runningSession(conference);
      for (const endpoint of session ? joinedEndpoints(session) : []) {
        if (session && endpoint.deviceId === DEVICE_ID && isLeaving(endpoint, session)) {
          leaveConference(messenger, conference, session, endpoint);
        }
      }
    }
  }

  function holdStandup(): void {
    const conference = sampleChatConference(messenger, CHATS.development);
    const [host, ...others] = STANDUP.flatMap(({ id }) => organisation.users.get(id) ?? []);
    if (!host || runningSession(conference)) return;
    // The one of the last run was held by nobody real, unless somebody came to it.
    conference.sessions = conference.sessions.filter(
      ({ endpoints }) => endpoints.size === 0 || endpoints.values().some(({ deviceId }) => deviceId !== DEVICE_ID),
    );
    openSession(messenger, conference, host).startedAt -= 12 * MINUTE;
    for (const user of [host, ...others]) bring(conference, user);
    askToComeIn(messenger, conference);
  }

  happenings.on("conferenceRung", (conference, callee) => {
    const isBusy = () =>
      runningSessions(messenger).some((session) => joinedEndpoints(session).some(({ user }) => user === callee));
    if (!isPlayedInCalls(messenger, callee)) return;
    const place = Object.values(PEOPLE).findIndex(({ id }) => id === callee.id);
    after(FIRST_ANSWER_MS + place * NEXT_ANSWER_MS, () => {
      const isRinging = runningSession(conference)?.people.get(callee.id)?.invitation?.state === "ringing";
      if (isRinging && !isBusy() && isPlayedInCalls(messenger, callee)) bring(conference, callee);
    });
  });

  happenings.on("guestAdmitted", (conference, guest) => {
    if (guest.id === SAMPLE_GUEST_ID && isPlayedInCalls(messenger, guest))
      after(FIRST_ANSWER_MS, () => bring(conference, guest));
  });

  // They do not stay behind in a meeting that somebody real has called them to.
  happenings.on("conferenceLeft", () => {
    after(FAREWELL_MS, () =>
      sendAway((_endpoint, session) => {
        const present = joinedEndpoints(session);
        return (
          present.every(({ deviceId }) => deviceId === DEVICE_ID) &&
          !present.some(({ user }) => user === session.startedBy)
        );
      }),
    );
  });

  // Nobody is spoken for while they are really here.
  realtime.presence.on("changed", (userId) => {
    if (realtime.socketCount(userId) > 0) sendAway(({ user }) => user.id === userId);
  });

  if (canPlayCalls(messenger) && organisation.conversations.has(CHATS.development.id)) holdStandup();
}
