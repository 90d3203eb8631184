import { useEffect } from "react";
import { conferences } from "../../calls/state/conferenceState.ts";
import { refreshCalls } from "../../calls/state/refreshCalls.ts";
import { findDueOccurrence, formatMeetingTime } from "../schedule/occurrenceRules.ts";
import { useClock } from "../../core/dates/useClock.ts";
import { findDetailsPage } from "../../frame/navigation/navigationHandlers.ts";
import { navigation } from "../../frame/navigation/navigationState.ts";
import { chooseByKey } from "../../look/controls/options.ts";
import { ChevronRightGlyph, PlusGlyph } from "../../look/icons/glyphs.ts";
import { ListRow } from "../../look/surfaces/ListRow.tsx";
import type { Conference } from "../../records/conference.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { defineSlice } from "../../runtime/slice.ts";
import { CallHistory } from "./CallHistory.tsx";
import { UpcomingMeetings } from "./UpcomingMeetings.tsx";
import { useCallsLoad } from "./useCallsLoad.ts";
import "./CallsList.css";

const TABS: readonly [CallsTab, label: string][] = [
  ["upcoming", "Предстоящие"],
  ["history", "История"],
];

type CallsTab = "upcoming" | "history";

/** Stays while the sidebar shows another section. */
const callsList = defineSlice("callsList", "account", () => ({ tab: "upcoming" as CallsTab }));

/** The sidebar's section for calls: what goes on, what is to come and what was. */
export function CallsList() {
  const app = useApp();
  const tab = useSlice(callsList, (state) => state.tab);
  const load = useCallsLoad();
  useEffect(() => void refreshCalls(app), [app]);
  // Its title takes the focus at once.
  useEffect(() => void findDetailsPage(app, "conference-planner")?.Page.preload?.(), [app]);
  return (
    <>
      <LiveMeetings />
      <div className="segments callsTabs" role="tablist" aria-label="Звонки" onKeyDown={chooseByKey}>
        {TABS.map(([name, label]) => (
          <button
            key={name}
            type="button"
            id={`calls-tab-${name}`}
            className="segment"
            role="tab"
            aria-selected={name === tab}
            aria-controls="calls-tab-panel"
            tabIndex={name === tab ? 0 : -1}
            onClick={() => app.slice(callsList).set({ tab: name })}
          >
            {label}
          </button>
        ))}
      </div>
      <div
        className="callsPanel scrolls"
        id="calls-tab-panel"
        role="tabpanel"
        aria-labelledby={`calls-tab-${tab}`}
        aria-busy={load === "loading"}
      >
        {tab === "upcoming" ? <UpcomingMeetings load={load} /> : <CallHistory load={load} />}
      </div>
      <ListRow
        className="callsCreate"
        icon={PlusGlyph}
        title="Создать конференцию"
        subtitle="Сейчас или по расписанию"
        onClick={() => void app.do.conferences.openConferenceCreatePage()}
      />
    </>
  );
}

/** Those that one can enter now, apart from the one that is on screen already. */
function LiveMeetings() {
  const app = useApp();
  // The pace of the list below, so that a meeting whose time has come moves up at once.
  const now = useClock(1000);
  const list = useSlice(conferences, (state) => state.list);
  const joinedId = useSlice(conferences, (state) => state.activeConferenceId);
  const shownId = useSlice(navigation, ({ detailsPanel }) =>
    detailsPanel?.type === "conference" ? detailsPanel.conferenceId : "",
  );
  return list
    .filter((conference) => conference.id !== joinedId && conference.id !== shownId && isLive(conference, now))
    .map((conference) => (
      <button
        key={conference.id}
        type="button"
        className="liveMeeting"
        disabled={conference.status === "ending"}
        onClick={() => void app.do.conferences.openConferenceById(conference.id)}
      >
        <span className="liveMeetingMark" aria-hidden="true">
          <i />
          <i />
          <i />
        </span>
        <span>
          <small>{LIVE_LABELS[conference.status]}</small>
          <strong>{conference.title || conference.chat_conversation?.title || "Конференция"}</strong>
          <span>{nextStep(conference, now)}</span>
        </span>
        <ChevronRightGlyph size="small" />
      </button>
    ));
}

const LIVE_LABELS: Partial<Record<Conference["status"], string>> = {
  ongoing: "Идёт сейчас",
  ending: "Завершается",
  planned: "Ожидает начала",
};

function isLive(conference: Conference, now: number): boolean {
  const { status } = conference;
  return status === "ongoing" || status === "ending" || findDueOccurrence(conference, now) !== undefined;
}

function nextStep(conference: Conference, now: number): string {
  const { status, planned_start_at } = conference;
  if (status === "ongoing") return "Открыть звонок";
  if (status === "ending") return "Дождитесь завершения звонка";
  const start = findDueOccurrence(conference, now)?.planned_start_at ?? planned_start_at;
  return `Начало по расписанию · ${formatMeetingTime(start, now)}`;
}
