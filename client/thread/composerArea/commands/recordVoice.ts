import { openVoiceNote } from "../../../composer/voice/voiceNotes.ts";
import { MicrophoneGlyph } from "../../../look/icons/firstGlyphs.ts";
import type { ComposerButton } from "../composerFacts.ts";
import { composerView } from "../composerView.ts";

export const recordVoice: ComposerButton = {
  id: "recordVoice",
  icon: MicrophoneGlyph,
  label: () => "Записать голосовое",
  isOffered: ({ mode, hasContent }) => mode === "compose" && !hasContent,
  run(app, { conversationId }) {
    app.slice(composerView).set({ composerProblem: "" });
    openVoiceNote(app, conversationId);
  },
};
