import { recordVoiceNote } from "../../../composer/voice/voiceNotes.ts";
import { describeFailure } from "../../../core/requests/networkErrors.ts";
import { MicrophoneGlyph } from "../../../look/icons/glyphs.ts";
import type { ComposerButton } from "../composerFacts.ts";
import { composerView } from "../composerView.ts";

export const recordVoice: ComposerButton = {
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
