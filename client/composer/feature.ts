import { conversationList } from "../conversations/list/conversationList.ts";
import type { AppRuntime, Feature } from "../runtime/runtime.ts";
import type { JobOwner } from "./ai/jobs/imageEditOperations.ts";
import { loadEditorCode } from "./editorLoading.ts";
import { closeVoiceNote, voiceNotes } from "./voice/voiceNotes.ts";

const IDLE_TIMEOUT_MS = 1000;

const loadRecordings = () => import("./voice/recordings.ts");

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
  ],

  hears: {
    draftRemoved(app, { conversationId, mode }) {
      if (mode !== "forward") dropImageJobs(app, { conversationId, isEdit: mode === "edit" });
    },
    conversationRemoved(app, { conversationId, isGivenUp }) {
      if (!isGivenUp) return;
      for (const note of app.slice(voiceNotes).get().notes) {
        if (note.conversationId === conversationId) closeVoiceNote(app, note);
      }
      dropImageJobs(app, { conversationId });
    },
  },

  forgetUser: (_app, userId) => clearImageJobs(userId),
  unsent: async (app) => (await loadRecordings()).countUnsentNotes(app),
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
