import { useEffect, useState } from "react";
import { conferences } from "../../calls/state/conferenceState.ts";
import { refreshConferenceSnapshot } from "../../calls/state/conferences/conferenceIntake.ts";
import { conferenceView } from "../../calls/state/conferenceView.ts";
import { conferenceScheduleLabel } from "../schedule/meetingTimeRules.ts";
import { userAvatarSrc } from "../../conversations/display/conversationAvatars.ts";
import { useUserFacts } from "../../conversations/display/userFacts.ts";
import { spaceList } from "../../conversations/list/conversationList.ts";
import { Avatar } from "../../core/avatars/Avatar.tsx";
import { avatarTone } from "../../core/avatars/avatarLookRules.ts";
import { useClock } from "../../core/dates/useClock.ts";
import { startPeriodicTask } from "../../core/scheduling/periodicTask.ts";
import { layout } from "../../frame/layout/layoutState.ts";
import { statusLine } from "../../frame/status/statusLine.ts";
import { usePageFocus } from "../../look/administration/usePageFocus.ts";
import { Button } from "../../look/controls/Button.tsx";
import { ArrowLeftGlyph } from "../../look/icons/glyphs.ts";
import { Chip } from "../../look/status/Chip.tsx";
import type { Conference } from "../../records/conference.ts";
import { personName } from "../../records/user.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { plannedZoneText } from "../list/sessionTexts.ts";
import { ConferenceRoomsPanel } from "../rooms/ConferenceRoomsPanel.tsx";
import { PlanningControls } from "../invitations/PlanningControls.tsx";
import { ConferenceExtras } from "./ConferenceExtras.tsx";
import { ConferenceManagement } from "./ConferenceManagement.tsx";
import { type Entry, readEntry, statusBadge } from "./entryRules.ts";
import { JoinForm } from "./JoinForm.tsx";
import "../meetingParts.css";
import "./entry.css";

const START_CHECK_MS = 5000;
const READ_EVERY_MS = 10_000;

/** The door of a meeting: at the left what it is, at the right what one can do about it just now. */
export function ConferenceEntryPage({ conference, settingsOpen }: { conference: Conference; settingsOpen: boolean }) {
  const app = useApp();
  const isPhone = useSlice(layout, ({ layoutMode }) => layoutMode === "phone");
  const wait = useSlice(conferenceView, ({ conferenceWait }) =>
    conferenceWait?.conferenceId === conference.id ? conferenceWait : undefined,
  );
  const isJoining = useSlice(conferences, ({ joiningConferenceId }) => joiningConferenceId === conference.id);
  const busy = useSlice(statusLine, (line) => line.busy) || isJoining;
  const isDue = useClock(START_CHECK_MS) >= (Date.parse(conference.planned_start_at ?? "") || 0);
  const entry = readEntry(conference, { waitPhase: wait?.phase, busy, isDue });
  useStartNews(conference, entry);
  const [password, setPassword] = useState("");
  const join = (presentationOnly: boolean) =>
    void app.do.conferences.joinConference(conference.id, { password, presentationOnly });

  const isFromChat = settingsOpen && entry.hasChat;
  const back = () =>
    isFromChat ? void app.do.conferences.returnFromConference(conference.id) : app.do.navigation.closeDetailsPanel();

  return (
    <section className="doorStage canvas" aria-label={conference.title || "Конференция"} {...usePageFocus(back)}>
      <div className="doorScroll scrolls">
        {(isFromChat || isPhone) && (
          <Button className="doorBack" icon={ArrowLeftGlyph} onClick={back}>
            {isFromChat ? "Назад к чату" : "Назад"}
          </Button>
        )}
        <article className="door" data-tone={avatarTone(conference.title, "group")}>
          <AboutConference conference={conference} entry={entry} />
          <JoinForm
            conference={conference}
            entry={entry}
            busy={busy}
            waitError={wait?.error}
            password={password}
            onPasswordChange={setPassword}
            onJoin={() => join(false)}
          />
        </article>
        <ConferenceExtras conference={conference} entry={entry} busy={busy} onJoinPresentation={() => join(true)} />
        <ConferenceRoomsPanel className="card meetingCard" conference={conference} />
        {(conference.planning || (conference.status === "planned" && !conference.reusable)) && (
          <PlanningControls conference={conference} manages={conference.can_manage_settings === true} />
        )}
        <ConferenceManagement conference={conference} entry={entry} busy={busy} settingsOpen={settingsOpen} />
      </div>
    </section>
  );
}

/** Nobody rings for a guest who has only followed the link, so their page has to ask whether the meeting has begun. */
function useStartNews({ id, planning }: Conference, { stage, manages }: Entry): void {
  const app = useApp();
  const asks = stage === "scheduled" && !planning?.invited && !manages;
  useEffect(() => {
    if (!asks) return;
    const task = startPeriodicTask(() => refreshConferenceSnapshot(app, id), READ_EVERY_MS);
    return () => task.stop();
  }, [app, id, asks]);
}

function AboutConference({ conference, entry }: { conference: Conference; entry: Entry }) {
  const { title, space_id, space_title, planned_start_at = "", planning, join_policy } = conference;
  const space = useSlice(spaceList, ({ spaces }) => spaces.find(({ id }) => id === space_id));
  const me = useUserFacts();
  const badge = statusBadge(conference, entry);
  const description = conference.description?.trim();
  const schedule = conferenceScheduleLabel(conference);
  const organiser = personName(conference.creator);
  return (
    <div className="doorAbout">
      <header>
        <Avatar kind="group" title={title || "Конференция"} />
        <p>
          {space && <Avatar kind="space" title={space.title} src={userAvatarSrc(space, me)} />}
          {space?.title || space_title || "Конференция"}
        </p>
        <h2>{title || "Конференция"}</h2>
        {badge && (
          <Chip variant={badge.variant}>
            {conference.status === "ongoing" && !entry.awaitsStart && <i className="doorLive" />}
            {badge.label}
          </Chip>
        )}
      </header>
      {description && <p className="doorDescription">{description}</p>}
      <dl className="facts">
        {schedule && (
          <div>
            <dt>Когда</dt>
            <dd>
              {schedule}
              <small>{plannedZoneText(planned_start_at, planning?.time_zone)}</small>
            </dd>
          </div>
        )}
        {organiser && (
          <div>
            <dt>Организатор</dt>
            <dd>{organiser}</dd>
          </div>
        )}
        <div>
          <dt>Доступ</dt>
          <dd>{join_policy === "approval_required" ? "Вход по подтверждению" : "Вход открыт"}</dd>
        </div>
      </dl>
    </div>
  );
}
