import { lazyDialog } from "../../frame/layout/lazyDialog.tsx";
import type { Feature } from "../../runtime/runtime.ts";
import { discussionDialog } from "./discussionDialog.ts";

export const commentsFeature: Feature = {
  dialogs: [
    lazyDialog({
      slice: discussionDialog,
      isOpen: ({ question }) => question !== null,
      load: async () => (await import("./DiscussionDialogs.tsx")).DiscussionDialogs,
      close: (app) => app.slice(discussionDialog).set({ question: null }),
    }),
  ],
};
