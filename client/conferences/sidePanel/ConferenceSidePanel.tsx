import { useEffect, useState } from "react";
import { conferences } from "../../calls/state/conferenceState.ts";
import {
  closeConferenceSidePanel,
  conferenceSidePanel,
  type ConferenceSideTab,
  openConferenceSidePanel,
} from "../../calls/state/conferences/sidePanel.ts";
import { IconButton } from "../../look/controls/IconButton.tsx";
import { Tabs } from "../../look/controls/Tabs.tsx";
import { CloseGlyph } from "../../look/icons/glyphs.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { ConferenceChat } from "./ConferenceChat.tsx";
import { ModerationTab } from "./ModerationTab.tsx";
import { ParticipantsTab } from "./ParticipantsTab.tsx";
import "./sidePanel.css";

/** Beside the stage of a conference: who is there, what they write, and who may come in. */
export function ConferenceSidePanel({ conferenceId }: { conferenceId: string }) {
  const app = useApp();
  const tab = useSlice(conferenceSidePanel, (state) => state.tab);
  const conference = useSlice(conferences, ({ list }) => list.find(({ id }) => id === conferenceId));
  useFocusReturn();
  if (!conference || !tab) return null;
  const waiting = conference.pending_join_requests?.length ?? 0;
  const tabs: { value: ConferenceSideTab; label: string }[] = [
    { value: "participants", label: waiting > 0 ? `Участники · ${waiting}` : "Участники" },
    { value: "chat", label: "Чат" },
  ];
  if (conference.can_manage_admission === true) tabs.push({ value: "moderation", label: "Модерация" });
  return (
    <aside className="conferenceSide" aria-label="Участники, чат и модерация">
      <header>
        <Tabs
          label="Разделы конференции"
          options={tabs}
          value={tab}
          onChange={(next) => openConferenceSidePanel(app, next)}
        />
        <IconButton
          icon={CloseGlyph}
          label="Скрыть правую панель"
          size="small"
          onClick={() => closeConferenceSidePanel(app)}
        />
      </header>
      {tab === "chat" && <ConferenceChat conference={conference} />}
      {tab === "participants" && <ParticipantsTab conference={conference} />}
      {tab === "moderation" && <ModerationTab conference={conference} />}
    </aside>
  );
}

/** When the panel goes with the focus in it, whatever had opened it has the focus again. */
function useFocusReturn(): void {
  const [opener] = useState(() => document.activeElement);
  useEffect(
    () => () => {
      requestAnimationFrame(() => {
        const isLost = !document.activeElement || document.activeElement === document.body;
        if (isLost && opener instanceof HTMLElement && opener.isConnected) opener.focus();
      });
    },
    [opener],
  );
}
