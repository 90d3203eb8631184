import { dialogOf } from "../../frame/layout/lazyDialog.tsx";
import { navigation } from "../../frame/navigation/navigationState.ts";
import { later } from "../../runtime/later.ts";
import type { Feature } from "../../runtime/runtime.ts";

declare module "../../frame/navigation/navigationState.ts" {
  interface Dialogs {
    "clear-chat": { readonly conversationId: string };
    "delete-chat": { readonly conversationId: string };
  }
}

export const chatMenuFeature: Feature = {
  handlers: { chatActions: later(async () => (await import("./chatActions.ts")).createChatActions) },
  hears: {
    // What is asked about a chat goes with it.
    conversationRemoved(app, { conversationId }) {
      const { dialog } = app.slice(navigation).get();
      if (dialog && "conversationId" in dialog && dialog.conversationId === conversationId) {
        app.do.navigation.showDialog(null);
      }
    },
  },
  dialogs: [
    dialogOf("clear-chat", async () => (await import("./ChatQuestionDialog.tsx")).ClearChatDialog),
    dialogOf("delete-chat", async () => (await import("./ChatQuestionDialog.tsx")).DeleteChatDialog),
  ],
};
