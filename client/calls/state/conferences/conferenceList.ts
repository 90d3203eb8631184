import type { ConferenceList } from "../../../core/endpoints/conferences.ts";
import { keepIfSame, keepListIfSame } from "../../../records/sameRecord.ts";
import type { AppRuntime } from "../../../runtime/runtime.ts";
import { callView } from "../callView.ts";
import { mergeConferenceRecord } from "./conferenceMerge.ts";
import { setConferences, resolveConferenceInvitation } from "./conferenceIntake.ts";
import { conferences, findConference } from "./conferenceState.ts";
import { selectedConference } from "./conferenceView.ts";

/** Without a reply only what the user is looking at stays: the rest may no longer be theirs. */
export function takeConferenceList(app: AppRuntime, reply: ConferenceList | undefined | void): void {
  const held = app.slice(conferences).get();
  const listed = (reply?.conferences ?? []).map((conference) => {
    resolveConferenceInvitation(app, conference);
    const stored = findConference(app, conference.id);
    return keepIfSame(stored, mergeConferenceRecord(stored, conference));
  });
  const { interrupted } = app.slice(callView).get();
  const inUse = [
    interrupted?.sessionId,
    held.activeConferenceId,
    held.joiningConferenceId,
    selectedConference(app)?.id,
  ];
  const kept = held.list.filter(({ id }) => inUse.includes(id) && !listed.some((other) => other.id === id));
  setConferences(app, keepListIfSame(held.list, [...listed, ...kept]));
  app.slice(conferences).set({
    conferenceHistory: keepIfSame(held.conferenceHistory, reply?.history ?? []),
    occurrenceHistory: keepIfSame(held.occurrenceHistory, reply?.occurrence_history ?? held.occurrenceHistory),
  });
}
