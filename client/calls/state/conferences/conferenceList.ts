import type { ConferenceList } from "../../../core/endpoints/conferences.ts";
import { navigation } from "../../../frame/navigation/navigationState.ts";
import type { Conference } from "../../../records/conference.ts";
import { keepIfSame, keepListIfSame } from "../../../records/sameRecord.ts";
import type { AppRuntime } from "../../../runtime/runtime.ts";
import { callView } from "../callView.ts";
import { mergeConferenceRecord } from "./conferenceMerge.ts";
import { refreshConferenceSnapshot, setConferences, resolveConferenceInvitation } from "./conferenceIntake.ts";
import { conferences, findConference } from "../conferenceState.ts";
import { selectedConference } from "../conferenceView.ts";

/** After a failure there is no reply: of the meetings, only those that the user has to do with stay. */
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
  // The server lists no meeting to which a guest has only followed a link.
  const isAwaited = ({ status, planning }: Conference) =>
    planning?.invited === false && (status === "planned" || status === "ongoing");
  const { detailsPanel: page } = app.slice(navigation).get();
  // Only the server can say that the meeting on the open page is no longer planned.
  const isOnPage = ({ planning }: Conference) =>
    !reply &&
    page?.type === "conference-occurrence" &&
    [planning?.current_occurrence, planning?.next_occurrence].some((meeting) => meeting?.id === page.occurrenceId);
  const isInUse = (one: Conference) =>
    inUse.includes(one.id) || one.current_user_join_state === "pending_approval" || isAwaited(one) || isOnPage(one);
  const kept = held.list.filter((one) => isInUse(one) && !listed.some(({ id }) => id === one.id));
  setConferences(app, keepListIfSame(held.list, [...listed, ...kept]));
  // They may have ended without a word.
  if (reply) for (const { id } of kept) void refreshConferenceSnapshot(app, id);
  app.slice(conferences).set({
    conferenceHistory: keepIfSame(held.conferenceHistory, reply?.history ?? []),
    occurrenceHistory: keepIfSame(held.occurrenceHistory, reply?.occurrence_history ?? held.occurrenceHistory),
  });
}
