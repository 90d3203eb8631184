import { attendanceLabel, type AttendanceSnapshot } from "../../calls/state/conferences/attendanceRules.ts";
import type { CallEndpoint } from "../../records/call.ts";
import type { ConferenceParticipant } from "../../records/conference.ts";
import type { ParticipantMicState } from "./microphoneRules.ts";
import { ParticipantMicStatus } from "./ParticipantMicStatus.tsx";
import { RosterRow } from "./RosterRow.tsx";
import { attendanceLine, everybodyOf, type PersonPlace } from "./rosterRules.ts";

interface ConferenceAttendanceListProps {
  participants: readonly ConferenceParticipant[];
  endpoints: readonly CallEndpoint[];
  attendance: AttendanceSnapshot;
  microphoneOf: (userId: string) => ParticipantMicState;
}

/** Who is in the meeting, for those who call nobody into it. */
export function ConferenceAttendanceList({
  participants,
  endpoints,
  attendance,
  microphoneOf,
}: ConferenceAttendanceListProps) {
  const everybody = everybodyOf(participants, attendance, endpoints);
  const isConfirmed = attendance.freshness === "current";
  const isPresent = ({ user_id }: ConferenceParticipant) => attendance.userIds.includes(user_id);

  function section(title: string, place: PersonPlace, people: readonly ConferenceParticipant[], count: string) {
    const label = place === "away" ? "Не в звонке" : "Присутствие уточняется";
    const isActive = place === "connected" && isConfirmed;
    return (
      <section aria-label={title}>
        <h3>
          {title} <span>{count}</span>
        </h3>
        <ul>
          {people.map((person) => (
            <RosterRow
              key={person.user_id}
              person={person}
              isHost={person.role === "host"}
              line={attendanceLine(person, place, isConfirmed)}
              look={place === "away" ? "away" : undefined}
              end={
                <ParticipantMicStatus
                  state={isActive ? microphoneOf(person.user_id) : { muted: true, inactive: true, label }}
                />
              }
            />
          ))}
        </ul>
      </section>
    );
  }

  if (attendance.count === undefined) return section("Присутствие уточняется", "uncertain", everybody, "—");
  const away = everybody.filter((person) => !isPresent(person));
  return (
    <>
      {section("В звонке", "connected", everybody.filter(isPresent), attendanceLabel(attendance))}
      {away.length > 0 && section("Не в звонке", "away", away, String(away.length))}
    </>
  );
}
