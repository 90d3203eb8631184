import { recordVoiceNote } from "../../composer/voice/voiceNotes.ts";
import { describeFailure } from "../../core/requests/networkErrors.ts";
import { lazyMenu } from "../../frame/layout/lazyMenu.tsx";
import { OpeningDialog, OpeningPicker } from "../../frame/layout/OpeningDialog.tsx";
import { ClockGlyph, MicrophoneGlyph, PlusGlyph, SmileGlyph } from "../../look/icons/glyphs.ts";
import type { ComposerButton, ComposerPanelProps } from "./composerFacts.ts";
import { composerView } from "./composerView.ts";

const attach: ComposerButton = {
  id: "attach",
  icon: PlusGlyph,
  label: () => "Вложения",
  isOffered: ({ mode }) => mode === "compose",
  Panel: lazyMenu<ComposerPanelProps>(async () => (await import("./AttachmentMenu.tsx")).AttachmentMenu),
};

export const schedule: ComposerButton = {
  id: "schedule",
  icon: ClockGlyph,
  label: () => "Запланированные сообщения",
  count: ({ conversation }) => conversation?.scheduled_message_meta?.visible_count,
  isOffered: ({ mode, isScheduled, conversation }) =>
    (mode === "compose" || isScheduled) && conversation?.type !== "saved",
  Panel: lazyMenu<ComposerPanelProps>(
    async () => (await import("../scheduled/ScheduledMessagesDialog.tsx")).ScheduledMessagesDialog,
    "Не удалось открыть запланированные сообщения",
    OpeningDialog,
  ),
};

export const emoji: ComposerButton = {
  id: "emoji",
  icon: SmileGlyph,
  label: ({ mode }) => (mode === "edit" ? "Эмодзи" : "Эмодзи и стикеры"),
  isOffered: ({ mode }) => mode !== "forward",
  Panel: lazyMenu<ComposerPanelProps>(
    async () => (await import("./EmojiPanel.tsx")).EmojiPanel,
    "Не удалось открыть эмодзи",
    OpeningPicker,
  ),
};

const recordVoice: ComposerButton = {
  id: "recordVoice",
  icon: MicrophoneGlyph,
  label: () => "Записать голосовое",
  isOffered: ({ mode, hasContent }) => mode === "compose" && !hasContent,
  async run(app, { conversationId }) {
    const view = app.slice(composerView);
    view.set({ composerProblem: "" });
    try {
      await recordVoiceNote(app, conversationId);
    } catch (failure) {
      view.set({ composerProblem: describeFailure(failure, "Не удалось начать запись") });
    }
  },
};

export const buttonsBeforeField: readonly ComposerButton[] = [attach];

/** The microphone stays last: the send button takes its place. */
export const buttonsAfterField: readonly ComposerButton[] = [schedule, emoji, recordVoice];
