import { lazyMenu } from "../../../frame/layout/lazyMenu.tsx";
import { ClockGlyph } from "../../../look/icons/glyphs.ts";
import type { ComposerButton, ComposerPanelProps } from "../composerFacts.ts";

export const schedule: ComposerButton = {
  id: "schedule",
  icon: ClockGlyph,
  label: () => "Запланированные сообщения",
  count: ({ conversation }) => conversation?.scheduled_message_meta?.visible_count,
  isOffered: ({ mode, isScheduled, conversation }) =>
    (mode === "compose" || isScheduled) && conversation?.type !== "saved",
  Panel: lazyMenu<ComposerPanelProps>(
    async () => (await import("../../scheduled/ScheduledMessagesDialog.tsx")).ScheduledMessagesDialog,
    "Не удалось открыть запланированные сообщения",
  ),
};
