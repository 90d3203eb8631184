import { type Ref, useEffect, useRef, useState } from "react";
import { useConferenceAttendance } from "../../calls/state/conferences/attendance.ts";
import { conferenceView } from "../../calls/state/conferenceView.ts";
import { conferenceSidePanel } from "../../calls/state/conferences/sidePanel.ts";
import { Button } from "../../look/controls/Button.tsx";
import { PeopleGlyph } from "../../look/icons/glyphs.ts";
import { Badge } from "../../look/status/Badge.tsx";
import { EmptyState } from "../../look/status/EmptyState.tsx";
import type { Conference, ConferenceJoinRequest } from "../../records/conference.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { ConferenceRoomsPanel } from "../rooms/ConferenceRoomsPanel.tsx";
import { ConferenceAttendanceList } from "../roster/ConferenceAttendanceList.tsx";
import { ConferenceRoster } from "../roster/ConferenceRoster.tsx";
import { conferenceParticipantMicState } from "../roster/microphoneRules.ts";
import { RosterRow } from "../roster/RosterRow.tsx";

export function ParticipantsTab({ conference }: { conference: Conference }) {
  const waiting = useRef<HTMLElement>(null);
  const requestsWanted = useSlice(conferenceSidePanel, (panel) => panel.requestsWanted);
  // Whoever knocks later must not interrupt what the user is typing.
  useEffect(() => waiting.current?.focus(), [requestsWanted]);
  const attendance = useConferenceAttendance(conference);
  const mutedByUser = useSlice(conferenceView, (view) => view.mutedByUser);
  const microphoneOf = (userId: string) => conferenceParticipantMicState(conference, userId, attendance, mutedByUser);
  const { active_session_id: sessionId, endpoints = [], pending_join_requests: requests = [] } = conference;
  const calls = conference.invitation_controls === true && sessionId;
  // Whoever asks to come in stands among those who wait, and nowhere else.
  const participants = (conference.participants ?? []).filter(
    ({ user_id, approval_status }) =>
      approval_status !== "pending" || !requests.some((request) => request.user_id === user_id),
  );

  if (!calls && requests.length === 0 && participants.length === 0 && !attendance.count) {
    return (
      <>
        <ConferenceRoomsPanel conference={conference} />
        <EmptyState
          icon={PeopleGlyph}
          title="Пока никого нет"
          text="Список участников появится здесь сразу после первых входов или подтверждений."
        />
      </>
    );
  }
  return (
    <div className="conferenceSideBody scrolls">
      <ConferenceRoomsPanel conference={conference} />
      {requests.length > 0 && <JoinRequests ref={waiting} conferenceId={conference.id} requests={requests} />}
      {calls ? (
        <ConferenceRoster
          key={sessionId}
          conference={conference}
          sessionId={sessionId}
          attendance={attendance}
          microphoneOf={microphoneOf}
        />
      ) : (
        <ConferenceAttendanceList
          participants={participants}
          endpoints={endpoints}
          attendance={attendance}
          microphoneOf={microphoneOf}
        />
      )}
    </div>
  );
}

/** Those who wait at the door. Opening the list leads to them first. */
function JoinRequests({
  ref,
  conferenceId,
  requests,
}: {
  ref: Ref<HTMLElement>;
  conferenceId: string;
  requests: readonly ConferenceJoinRequest[];
}) {
  const app = useApp();
  const [answeredId, setAnsweredId] = useState("");

  async function answer(userId: string, approve: boolean) {
    if (answeredId) return;
    setAnsweredId(userId);
    await app.do.conferenceManagement.answerConferenceJoinRequest(conferenceId, userId, approve);
    setAnsweredId("");
  }

  return (
    <section ref={ref} className="card rosterRequests" aria-label="Ожидают входа" tabIndex={-1}>
      <h2>
        Ожидают входа
        <Badge>{requests.length}</Badge>
      </h2>
      <p>Участник останется в чате и получит доступ к его истории.</p>
      <ul>
        {requests.map((person) => (
          <RosterRow
            key={person.user_id}
            person={person}
            line={person.phone_hint || "Внешний участник"}
            end={
              <>
                <Button
                  size="small"
                  busy={answeredId === person.user_id}
                  disabled={answeredId !== ""}
                  onClick={() => void answer(person.user_id, true)}
                >
                  Пустить
                </Button>
                <Button
                  size="small"
                  variant="quiet"
                  disabled={answeredId !== ""}
                  onClick={() => void answer(person.user_id, false)}
                >
                  Нет
                </Button>
              </>
            }
          />
        ))}
      </ul>
    </section>
  );
}
