import { callerSeat, isGroup, requireRight, type Seat } from "../../chats/membership.ts";
import { Refusal } from "../../http/replies.ts";
import type { SignedRequest } from "../../http/router.ts";
import type { Messenger } from "../../messenger.ts";
import { askedDetails } from "../conferencePlanning/askedPlan.ts";
import { requireEntry } from "./admission.ts";
import { addConference, enterConference, startConference } from "./conferenceCourse.ts";
import { conferenceRecord } from "./conferenceRecord.ts";
import { canStartConference } from "./conferenceRights.ts";
import { applySettings } from "./conferenceSettings.ts";
import { runningSession, storedConferences, type StoredConference } from "./storedConference.ts";

/** The permanent conference of a group or a channel, which starts anew whenever somebody calls there. */
export function chatConferences(messenger: Messenger): void {
  const { organisation } = messenger;

  function seatWithCalls(request: SignedRequest): Seat {
    const seat = callerSeat(organisation, request);
    const { conversation } = seat;
    if (!isGroup(conversation) || conversation.discussion) {
      throw new Refusal(400, "invalid_conversation", "В этом чате нельзя собрать конференцию.");
    }
    return seat;
  }

  /** The one that is running, whichever it is, comes before the permanent one. */
  function conferenceOf({ conversation }: Seat): StoredConference | undefined {
    const own = [...storedConferences(messenger).values()].filter(({ chatId }) => chatId === conversation.id);
    return own.find(runningSession) ?? own.find(({ reusable }) => reusable);
  }

  function permanentConference({ conversation, member }: Seat): StoredConference {
    const { id: chatId, title, spaceId } = conversation;
    return addConference(messenger, { title, creator: member.user, chatId, spaceId, reusable: true });
  }

  messenger.route("GET /v1/conversations/:id/conference", (request) => {
    const conference = conferenceOf(seatWithCalls(request));
    if (!conference) throw new Refusal(404, "conference_not_found", "В этом чате ещё не было конференций.");
    return { conference: conferenceRecord(messenger, conference, request) };
  });

  messenger.route("POST /v1/conversations/:id/conference", (request) => {
    const seat = seatWithCalls(request);
    const conference = conferenceOf(seat) ?? permanentConference(seat);
    return { conference: conferenceRecord(messenger, conference, request) };
  });

  messenger.route("POST /v1/conversations/:id/conference/start", (request) => {
    const { user, body } = request;
    const seat = seatWithCalls(request);
    if (!seat.conversation.callsEnabled) {
      throw new Refusal(403, "calls_disabled", "Звонки в этом чате выключены.");
    }
    const conference = conferenceOf(seat) ?? permanentConference(seat);
    if (!runningSession(conference)) {
      requireRight(canStartConference(messenger, conference, user));
      // Whoever just calls names nothing, and the chat may have a new title since the last time.
      if (conference.reusable) Object.assign(conference, askedDetails(body, seat.conversation.title));
      applySettings(conference, body);
    }
    const session = startConference(messenger, conference, user);
    requireEntry(messenger, conference, session, request);
    enterConference(messenger, conference, session, request, { videoEnabled: false, microphoneMuted: true });
    return { conference: conferenceRecord(messenger, conference, request) };
  });
}
