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
};
