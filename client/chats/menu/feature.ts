import { lazyDialog } from "../../frame/layout/lazyDialog.tsx";
import { later } from "../../runtime/later.ts";
import type { AppRuntime, Feature } from "../../runtime/runtime.ts";
import { chatQuestion } from "./chatQuestion.ts";

const close = (app: AppRuntime) => app.slice(chatQuestion).set({ question: null });

export const chatMenuFeature: Feature = {
  handlers: { chatActions: later(async () => (await import("./chatActions.ts")).createChatActions) },
  hears: {
    conversationRemoved(app, { conversationId }) {
      if (app.slice(chatQuestion).get().question?.conversationId === conversationId) close(app);
    },
  },
  dialogs: [
    lazyDialog({
      slice: chatQuestion,
      isOpen: (state) => state.question !== null,
      load: async () => (await import("./ChatQuestionDialog.tsx")).ChatQuestionDialog,
      close,
    }),
  ],
};
