import { openVoiceNote } from "../../../composer/voice/voiceNotes.ts";
import { newVoiceNoteId } from "../../../conversations/drafts/composerDraft.ts";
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
    openVoiceNote(app, { id: newVoiceNoteId(conversationId), conversationId });
    // Shows it while something covers the composer. The composer's own bar tells of a load that failed.
    import("../../../composer/voice/RecordingDock.tsx").then(
      ({ recordingDock }) => app.resource(recordingDock),
      () => {},
    );
  },
};
