import { conferences } from "../../calls/state/conferenceState.ts";
import { formatMeetingTime, isAwaitingStart, upcomingPlannedConferences } from "../schedule/occurrenceRules.ts";
import { recurrenceSummary, repeats } from "../schedule/recurrenceRules.ts";
import { queryMatcher } from "../../conversations/display/layoutTolerantQuery.ts";
import { Avatar } from "../../core/avatars/Avatar.tsx";
import { useClock } from "../../core/dates/useClock.ts";
import { navigation } from "../../frame/navigation/navigationState.ts";
import { TextButton } from "../../look/controls/Button.tsx";
import { CalendarGlyph, LinkGlyph, RepeatGlyph } from "../../look/icons/glyphs.ts";
import { Chip } from "../../look/status/Chip.tsx";
import type { Conference } from "../../records/conference.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { formatCountdown } from "./countdownRules.ts";
import { EmptyCalls } from "./EmptyCalls.tsx";
import { localTimeZoneName } from "./sessionTexts.ts";
import type { CallsLoad } from "./useCallsLoad.ts";

export function UpcomingMeetings({ load }: { load: CallsLoad }) {
  const now = useClock(1000);
  const list = useSlice(conferences, (state) => state.list);
  const query = useSlice(navigation, (place) => place.sidebarQuery);
  const shownId = useSlice(navigation, ({ detailsPanel }) => {
    if (detailsPanel?.type === "conference") return detailsPanel.conferenceId;
    return detailsPanel?.type === "conference-occurrence" ? detailsPanel.occurrenceId : "";
  });
  const upcoming = upcomingPlannedConferences(list, now);
  const waiting = list
    .filter((conference) => isAwaitingStart(conference, now))
    .toSorted((one, other) => startOf(other) - startOf(one));
  const matches = queryMatcher(query);
  const rows = [...upcoming, ...waiting].filter(({ title = "" }) => matches(title));

  return (
    <>
      <p className="callsNote">Время — {localTimeZoneName()}</p>
      {rows.length === 0 && (
        <EmptyCalls
          load={load}
          query={query}
          icon={CalendarGlyph}
          title="Нет предстоящих конференций"
          text="Запланируйте встречу — здесь появится её ближайшая дата."
        />
      )}
      <ul>
        {rows.map((meeting) => (
          <MeetingRow
            key={meeting.id}
            meeting={meeting}
            label={meeting === upcoming[0] ? "Ближайшая" : waiting.includes(meeting) ? "Ожидает начала" : ""}
            now={now}
            shown={[meeting.id, meeting.planning?.next_occurrence?.id].includes(shownId)}
          />
        ))}
      </ul>
    </>
  );
}

interface MeetingRowProps {
  meeting: Conference;
  label: string;
  now: number;
  shown: boolean;
}

function MeetingRow({ meeting, label, now, shown }: MeetingRowProps) {
  const app = useApp();
  const { id, title = "Конференция", planned_start_at, planning, join_link_token } = meeting;
  const countdown = formatCountdown(startOf(meeting) - now);
  const chatTitle = meeting.chat_conversation?.title || title;

  function open() {
    const next = planning?.next_occurrence;
    if (next) app.do.navigation.openDetailsPanel({ type: "conference-occurrence", occurrenceId: next.id });
    else void app.do.conferences.openConferenceById(id);
  }

  return (
    <li className="meetingRow" aria-current={shown || undefined}>
      <Avatar kind="group" title={title} />
      <div>
        {label && <Chip variant="accent">{label}</Chip>}
        <button type="button" className="meetingRowTitle" title={title} onClick={open}>
          {title}
        </button>
        <p>{planning?.in_chat ? `В чате «${chatTitle}»` : "Конференция"}</p>
        <p className="meetingRowWhen">
          <time dateTime={planned_start_at}>{formatMeetingTime(planned_start_at, now)}</time>
          {countdown && (
            <span role="timer" aria-live="off">
              {countdown}
            </span>
          )}
          {repeats(planning?.recurrence) && (
            <span>
              <RepeatGlyph size="small" />
              {recurrenceSummary(planning?.recurrence, planning?.next_occurrence)}
            </span>
          )}
        </p>
        {!planning?.in_chat && join_link_token && (
          <TextButton onClick={() => void app.do.conferenceManagement.copyConferenceLink(join_link_token)}>
            <LinkGlyph size="small" />
            Скопировать ссылку
          </TextButton>
        )}
      </div>
    </li>
  );
}

function startOf({ planned_start_at }: Conference): number {
  return Date.parse(planned_start_at ?? "");
}
