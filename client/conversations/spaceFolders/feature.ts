import type { RealtimeEventHandler } from "../../frame/contributions.ts";
import { payloadOf } from "../../frame/realtime/payloads.ts";
import type { ConversationSummary } from "../../records/conversation.ts";
import type { Feature } from "../../runtime/runtime.ts";
import { isAdmitted } from "../../session/terms/termsState.ts";
import { conversationList, findSpace, spaceList } from "../list/conversationList.ts";
import { toTargetUserLinkEntry } from "../list/summaryMerge.ts";
import { loadSpaceFolderList, refreshAllSpaceFolders } from "./spaceFolderLoading.ts";
import { storeSpaceFolders } from "./spaceFolders.ts";

const reloadSpace: RealtimeEventHandler = (app, event) =>
  void loadSpaceFolderList(app, payloadOf<{ space_id: string }>(event, "space_id").space_id, true).then(() =>
    app.do.listLoading.refreshConversationListAnew({ fresh: true }),
  );

export const spaceFoldersFeature: Feature = {
  effects: [
    {
      id: "spaceFolders.followSpaces",
      inputs: (app) => [isAdmitted(app), app.slice(spaceList).get().spaces],
      run(app) {
        if (!isAdmitted(app)) return;
        storeSpaceFolders(app, (held) => held.filter(({ spaceId }) => findSpace(app, spaceId)));
        void refreshAllSpaceFolders(app);
      },
    },
  ],
  events: {
    "space.folders.updated": reloadSpace,
    "space.chat_links.updated": reloadSpace,
    "space.folder.agent_link.updated": reloadSpace,
    "space.agent.updated": reloadSpace,
    "conversation.created"(app, event) {
      const chat = payloadOf<ConversationSummary>(event);
      // A folder names only the chats that the user was in when it was read.
      if (chat.space_id) void loadSpaceFolderList(app, chat.space_id, true);
      // Until now, the links to this person had no chat to show.
      for (const link of chat.peer_user_id ? app.slice(conversationList).get().conversations : []) {
        if (link.open_target_user_id !== chat.peer_user_id) continue;
        app.do.conversations.upsertConversation(toTargetUserLinkEntry(link, chat));
      }
    },
  },
  catchUp: async (app, keys) => keys.has("all") && refreshAllSpaceFolders(app, true),
};
