import { type ReactNode, useEffect, useRef, useState } from "react";
import { useStore } from "zustand";
import { attendanceLabel, type AttendanceSnapshot } from "../../calls/state/conferences/attendanceRules.ts";
import { closeInviteSearch, conferenceSidePanel, openInviteSearch } from "../../calls/state/conferences/sidePanel.ts";
import { TextButton } from "../../look/controls/Button.tsx";
import { Banner } from "../../look/status/Banner.tsx";
import { speak } from "../../look/status/speak.ts";
import { Spinner } from "../../look/status/Spinner.tsx";
import type { Conference } from "../../records/conference.ts";
import type { RosterInviteMode, RosterParticipant } from "../../records/conferenceSession.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { InviteeSearch } from "./InviteeSearch.tsx";
import { RosterReader } from "./RosterReader.ts";
import type { ParticipantMicState } from "./microphoneRules.ts";
import { ParticipantMicStatus } from "./ParticipantMicStatus.tsx";
import { RosterRow } from "./RosterRow.tsx";
import { RingButton } from "./RingButton.tsx";
import { rosterSections, type RosterSections, rosterStatusLabel } from "./rosterRules.ts";

interface ConferenceRosterProps {
  conference: Conference;
  sessionId: string;
  attendance: AttendanceSnapshot;
  microphoneOf: (userId: string) => ParticipantMicState;
}

/** Who is in the meeting, and whom one can call into it. */
export function ConferenceRoster({ conference, sessionId, attendance, microphoneOf }: ConferenceRosterProps) {
  const app = useApp();
  const { roster, readError, actionError, busyUserId, invite, cancel } = useConferenceRoster(conference, sessionId);
  const canAdd = roster?.can_add === true;
  const isSearchWanted = useSlice(conferenceSidePanel, (state) => state.inviteSearchOpen);
  const isSearching = isSearchWanted && canAdd;
  const endSearch = () => closeInviteSearch(app);
  const participantOf = (person: RosterParticipant) =>
    conference.participants?.find(({ user_id }) => user_id === person.user_id);
  const participants = roster?.participants?.map((person) => {
    return { ...person, display_name: person.display_name || participantOf(person)?.display_name };
  });
  const sections = roster && rosterSections({ participants }, attendance, conference.endpoints ?? []);
  useSpokenAnswers(sections, attendance.freshness);
  const rowOf = (person: RosterParticipant) => (
    <RosterRow
      key={person.user_id}
      person={person}
      isHost={participantOf(person)?.role === "host"}
      line={rosterStatusLabel(person, attendance.freshness)}
      look={person.status === "connected" ? undefined : person.status === "ringing" ? "ringing" : "away"}
      end={
        person.status === "connected" ? (
          <ParticipantMicStatus state={microphoneOf(person.user_id)} />
        ) : (
          <RingButton
            person={person}
            busyUserId={busyUserId}
            onRing={() => void invite(person.user_id, "ring")}
            onStop={() => cancel(person.user_id, person.invitation_generation)}
          />
        )
      }
    />
  );

  return (
    <>
      <div className="rosterHead">
        <h2>В звонке · {attendanceLabel(attendance)}</h2>
        <TextButton
          aria-expanded={isSearching}
          disabled={!canAdd}
          title={roster?.add_disabled_reason}
          aria-description={roster?.add_disabled_reason}
          onClick={isSearching ? endSearch : () => openInviteSearch(app)}
        >
          Пригласить участника
        </TextButton>
      </div>
      {isSearching && (
        <InviteeSearch
          roster={roster}
          busyUserId={busyUserId}
          onInvite={async (userId) => (await invite(userId, "add_and_ring")) && endSearch()}
          onClose={endSearch}
        />
      )}
      {/* The call's own menu leads here without knowing who may invite. */}
      {isSearchWanted && !canAdd && roster?.add_disabled_reason && (
        <Banner action={<TextButton onClick={endSearch}>Понятно</TextButton>}>{roster.add_disabled_reason}</Banner>
      )}
      {(actionError || readError) && <Banner variant="danger">{actionError || readError}</Banner>}
      {!roster && !readError && (
        <p className="rosterWaiting" role="status">
          <Spinner />
          Загрузка участников…
        </p>
      )}
      {sections && (
        <>
          {sections.connected.length > 0 && attendance.freshness === "unknown" && (
            <h3>
              Присутствие уточняется <span>—</span>
            </h3>
          )}
          <ul aria-label="Подключены">{sections.connected.map(rowOf)}</ul>
          <RosterSection title="Вызываются" people={sections.ringing} rowOf={rowOf} />
          <RosterSection title="Не в звонке" people={sections.away} rowOf={rowOf} />
        </>
      )}
    </>
  );
}

/** The answer of somebody who was called only moves a row to another section, which nobody hears. */
function useSpokenAnswers(sections: RosterSections | null, freshness: AttendanceSnapshot["freshness"]) {
  const calledIds = useRef<readonly string[]>([]);
  useEffect(() => {
    if (!sections) return;
    for (const person of [...sections.connected, ...sections.away]) {
      if (!calledIds.current.includes(person.user_id)) continue;
      speak(`${person.display_name || person.user_id}: ${rosterStatusLabel(person, freshness)}`);
    }
    calledIds.current = sections.ringing.map(({ user_id }) => user_id);
  });
}

function RosterSection({
  title,
  people,
  rowOf,
}: {
  title: string;
  people: readonly RosterParticipant[];
  rowOf: (person: RosterParticipant) => ReactNode;
}) {
  if (people.length === 0) return null;
  return (
    <section aria-label={title}>
      <h3>
        {title} <span>{people.length}</span>
      </h3>
      <ul>{people.map(rowOf)}</ul>
    </section>
  );
}

/** The list of one meeting; mount it anew for another one. Any change of the conference may have changed the list too. */
function useConferenceRoster(conference: Conference, sessionId: string) {
  const app = useApp();
  const [reader] = useState(() => new RosterReader(app, sessionId));
  useEffect(() => reader.watch(), [reader]);
  useEffect(() => void reader.refresh(), [reader, conference]);
  return {
    ...useStore(reader.view),
    invite: (userId: string, mode: RosterInviteMode) => reader.invite(userId, mode),
    cancel: (userId: string, generation: number) => void reader.cancel(userId, generation),
  };
}
