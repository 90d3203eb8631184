import { openConversation } from "../../conversations/history/openConversation.ts";
import { findConversation } from "../../conversations/list/conversationList.ts";
import { dialogOf } from "../../frame/layout/lazyDialog.tsx";
import { lazyPage } from "../../frame/layout/lazyPage.tsx";
import { payloadOf } from "../../frame/realtime/payloads.ts";
import type { MemoOperation } from "../../records/memo.ts";
import { later } from "../../runtime/later.ts";
import type { AppRuntime, Feature } from "../../runtime/runtime.ts";
import type { MemoSource } from "./memoHandlers.ts";
import { changeMemo, chatMemo, isMemoAvailable, memos, reloadMemo } from "./memoState.ts";

declare module "../../frame/navigation/navigationState.ts" {
  interface DetailsPanels {
    "conversation-memo": { readonly conversationId: string };
  }
  interface Dialogs {
    "new-memo-section": { readonly source: MemoSource };
  }
}

export const memoFeature: Feature = {
  handlers: { memo: later(async () => (await import("./memoHandlers.ts")).createMemoHandlers) },
  effects: [
    {
      id: "memo.openChat",
      inputs: (app) => [openMemoChatId(app)],
      run(app) {
        const id = openMemoChatId(app);
        if (id && !chatMemo(app, id).memo) void reload(app, id);
      },
    },
  ],
  events: {
    "conversation.memo.updated"(app, { conversation_id: id = "" }) {
      if (id === openMemoChatId(app) || chatMemo(app, id).memo) void reload(app, id);
    },
    "conversation.memo_operation.updated"(app, event) {
      const operation = payloadOf<MemoOperation>(event);
      if (operation.id && operation.conversation_id) void app.do.memo.applyMemoOperation(operation as MemoOperation);
    },
  },
  async catchUp(app, keys) {
    if (!keys.has("all")) return;
    const openId = openMemoChatId(app);
    for (const id of Object.keys(app.slice(memos).get().byChat))
      if (id !== openId) changeMemo(app, id, { memo: undefined });
    if (openId) await reload(app, openId);
  },
  hears: {
    conversationRemoved: (app, { conversationId }) =>
      app.slice(memos).set(({ byChat }) => ({ byChat: { ...byChat, [conversationId]: undefined } })),
  },
  detailsPages: {
    "conversation-memo": {
      Page: lazyPage(async () => (await import("./ConversationMemoPanel.tsx")).ConversationMemoPanel),
    },
  },
  dialogs: [
    dialogOf("new-memo-section", async () => (await import("./NewMemoSectionDialog.tsx")).NewMemoSectionDialog),
  ],
};

function openMemoChatId(app: AppRuntime): string {
  const id = app.slice(openConversation).get().activeConversationId;
  return isMemoAvailable(app, findConversation(app, id)) ? id : "";
}

/** Only the header's counter waits for it; the page asks for itself, and says when that fails. */
function reload(app: AppRuntime, conversationId: string): Promise<void> {
  return reloadMemo(app, conversationId).catch((error: unknown) => console.warn("[memo] not read", error));
}
