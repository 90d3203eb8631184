import { conversationList } from "../conversations/list/conversationList.ts";
import type { Feature } from "../runtime/runtime.ts";
import { loadEditorCode } from "./editorLoading.ts";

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
  ],

  hears: {
    draftRemoved(app, { conversationId, mode }) {
      if (!app.account || mode === "forward") return;
      clearImageJobs(app.account.userId, { conversationId, isEdit: mode === "edit" }).catch((error: unknown) =>
        console.warn("[composer] the image jobs of a draft were not deleted", error),
      );
    },
  },

  forgetUser: (_app, userId) => clearImageJobs(userId),
};

async function clearImageJobs(userId: string, draft?: { conversationId: string; isEdit: boolean }): Promise<void> {
  if (typeof indexedDB === "undefined") return;
  await (await import("./ai/jobs/imageEditOperations.ts")).clearImageEditOperations(userId, draft);
}
