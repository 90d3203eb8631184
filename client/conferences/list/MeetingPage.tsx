import type { ReactNode } from "react";
import { Avatar } from "../../core/avatars/Avatar.tsx";
import { avatarTone } from "../../core/avatars/avatarLookRules.ts";
import { layout } from "../../frame/layout/layoutState.ts";
import { AdminPage } from "../../look/administration/AdminPage.tsx";
import { Button } from "../../look/controls/Button.tsx";
import { IconButton } from "../../look/controls/IconButton.tsx";
import { ArrowLeftGlyph, ChatGlyph } from "../../look/icons/glyphs.ts";
import { Chip, type ChipProps } from "../../look/status/Chip.tsx";
import { useApp, useSlice } from "../../runtime/context.ts";
import "../meetingParts.css";
import "./MeetingPage.css";

interface MeetingPageProps {
  label: string;
  title: string;
  status: string;
  statusVariant?: ChipProps["variant"];
  /** Where the meeting belongs. */
  place?: string;
  /** Absent for a meeting without a chat. A disabled button says why in `chatHint`. */
  onOpenChat?(): void;
  chatHint?: string;
  children: ReactNode;
}

/** What is known of one meeting of the past, or of a plan. It wears the colour of the meeting's name. */
export function MeetingPage({
  label,
  title,
  status,
  statusVariant,
  place,
  onOpenChat,
  chatHint,
  children,
}: MeetingPageProps) {
  const { closeDetailsPanel } = useApp().do.navigation;
  return (
    <AdminPage label={label} onEscape={closeDetailsPanel}>
      <header className="meetingHero" data-tone={avatarTone(title, "group")}>
        <BackToCalls />
        <Avatar kind="group" title={title} />
        <div>
          <h2>
            {title} <Chip variant={statusVariant}>{status}</Chip>
          </h2>
          {place && <p>{place}</p>}
        </div>
        {place && (
          <Button variant="primary" icon={ChatGlyph} disabled={!onOpenChat} title={chatHint} onClick={onOpenChat}>
            Открыть чат
          </Button>
        )}
      </header>
      {children}
    </AdminPage>
  );
}

/** Elsewhere the list stands beside the page. */
export function BackToCalls() {
  const { closeDetailsPanel } = useApp().do.navigation;
  const isPhone = useSlice(layout, (state) => state.layoutMode === "phone");
  return isPhone && <IconButton icon={ArrowLeftGlyph} label="Назад к звонкам" onClick={closeDetailsPanel} />;
}
