import { openConversation } from "../../conversations/history/openConversation.ts";
import { getViewport } from "../../conversations/history/threadViewport.ts";
import { findConversation } from "../../conversations/list/conversationList.ts";
import { returnContext, setWayBack, type ChatOrigin } from "../../conversations/opening/returnContext.ts";
import { announce } from "../../runtime/announce.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { shownGroupId } from "../group/groupState.ts";
import { findDirectChat } from "./contactPageHandlers.ts";

/** Going to a person's chat from a mention, a member or their page, and the way back from there. */
export interface ReturnHandlers {
  openDirectChatFromHere(
    userId: string,
    from: Pick<ChatOrigin, "sourceMessageId" | "reopenGroupDetails">,
  ): Promise<void>;
  /** The button that `contextBackLabel` names. */
  goBackFromChat(): Promise<void>;
}

declare module "../../runtime/runtime.ts" {
  interface Handlers {
    returns: ReturnHandlers;
  }
}

export function createReturnHandlers(app: AppRuntime): ReturnHandlers {
  const openId = () => app.slice(openConversation).get().activeConversationId;

  return {
    async openDirectChatFromHere(userId, from) {
      if (userId === app.account?.userId) return;
      const { opening } = app.do;
      // A space's manager opens the pages of groups that are not the open chat, nor any of theirs.
      const sourceConversationId = shownGroupId(app) ?? openId();
      const viewport = sourceConversationId === openId() ? getViewport(app, from.sourceMessageId) : null;
      const origin = { ...from, sourceConversationId, viewport };
      const chat = findDirectChat(app, userId);
      const opened = await (chat ? opening.openListConversation(chat.id) : opening.openDirectChat(userId));
      if (opened && origin.sourceConversationId && origin.sourceConversationId !== openId()) {
        setWayBack(app, { dmReturnContext: { ...origin, dmConversationId: openId() } });
      }
    },

    async goBackFromChat() {
      const ways = app.slice(returnContext).get();
      const { dmReturnContext: origin, contactReturnContext: contact, spaceReturnContext: space } = ways;
      setWayBack(app);
      if (origin?.dmConversationId === openId()) {
        const { sourceConversationId: id, sourceMessageId: targetMessageId, viewport: restoreViewport } = origin;
        if (findConversation(app, id)) app.do.opening.selectConversation(id, { targetMessageId, restoreViewport });
        if (origin.reopenGroupDetails) void app.do.groups.openGroupDetails(id);
      } else if (contact?.conversationId === openId()) {
        app.do.navigation.openDetailsPanel({ type: "contact", userId: contact.userId });
      } else if (space) {
        announce(app, "spacePageWanted", space);
      }
    },
  };
}
