import { MicrophoneGlyph } from "../../../look/icons/firstGlyphs.ts";
import type { ComposerButton } from "../composerFacts.ts";
import { composerView } from "../composerView.ts";

export const recordVoice: ComposerButton = {
  id: "recordVoice",
  icon: MicrophoneGlyph,
  label: () => "Записать голосовое",
  isOffered: ({ mode, hasContent }) => mode === "compose" && !hasContent,
  run: (app) => app.slice(composerView).set({ isRecording: true, composerProblem: "" }),
};
