import { conversationList } from "../conversations/list/conversationList.ts";
import { lazyDialog } from "../frame/layout/lazyDialog.tsx";
import type { AppRuntime, Feature } from "../runtime/runtime.ts";
import type { JobOwner } from "./ai/jobs/imageEditOperations.ts";
import { loadEditorCode } from "./editorLoading.ts";
import { closeVoiceNote, endRecording, giveWayToCall, voiceNotes } from "./voice/voiceNotes.ts";

const IDLE_TIMEOUT_MS = 1000;

export const composerFeature: Feature = {
  effects: [
    {
      // Once there are chats to choose from, so that the editor is there before the first one is opened.
      id: "composer.prefetchEditor",
      inputs: (app) => [app.slice(conversationList).get().listLoaded],
      run(app) {
        if (!app.slice(conversationList).get().listLoaded || typeof requestIdleCallback === "undefined") return;
        const request = requestIdleCallback(() => void loadEditorCode(app), { timeout: IDLE_TIMEOUT_MS });
        return () => cancelIdleCallback(request);
      },
    },
    endRecording,
    giveWayToCall,
  ],

  dialogs: [
    lazyDialog({
      slice: voiceNotes,
      isOpen: ({ conversationId }) => conversationId !== "",
      load: async () => (await import("./voice/RecordingDock.tsx")).RecordingDock,
      close: closeVoiceNote,
      isBeside: true,
    }),
  ],

  hears: {
    draftRemoved(app, { conversationId, editingMessageId }) {
      dropImageJobs(app, { conversationId, messageId: editingMessageId });
    },
    conversationRemoved(app, { conversationId, isGivenUp }) {
      if (isGivenUp) dropImageJobs(app, { conversationId });
    },
  },

  forgetUser: (_app, userId) => clearImageJobs(userId),
};

function dropImageJobs(app: AppRuntime, of: JobOwner): void {
  if (!app.account) return;
  clearImageJobs(app.account.userId, of).catch((error: unknown) =>
    console.warn("[composer] image jobs not deleted", error),
  );
}

async function clearImageJobs(userId: string, of?: JobOwner): Promise<void> {
  if (typeof indexedDB === "undefined") return;
  await (await import("./ai/jobs/imageEditOperations.ts")).clearImageEditOperations(userId, of);
}
