import { runCoalesced } from "../conversations/events/sessionLanes.ts";
import { findSpace, spaceList } from "../conversations/list/conversationList.ts";
import { hasErrorStatus } from "../core/requests/ApiRequestError.ts";
import type { ConversationSummary } from "../records/conversation.ts";
import type { AppRuntime } from "../runtime/runtime.ts";
import { currentLogin } from "../session/login.ts";
import { findGroupEntry } from "./groups/groupRules.ts";
import { forgetSpace } from "./lifecycle/forgetSpace.ts";
import { loadWholeSpace } from "./spaceLoading.ts";
import { applyConversationToSpaceSnapshot, noteGroupChange } from "./spaceSnapshot.ts";
import { openSpace, shownSpaceId } from "./spaceState.ts";

/** Keeps the list of spaces and the open pages up with what others do. */
export interface SpaceFollowing {
  /** Reads the space again within a second. */
  followSpace(spaceId: string): Promise<void>;
  /** `null` for a chat that the user no longer has. */
  followGroup(conversationId: string, chat: ConversationSummary | null): Promise<void>;
}

declare module "../runtime/runtime.ts" {
  interface Handlers {
    spaceFollowing: SpaceFollowing;
  }
}

export function createSpaceFollowing(app: AppRuntime): SpaceFollowing {
  async function reloadSpace(spaceId: string) {
    const [login, signal] = [currentLogin(app), app.account?.signal];
    if (!login || !signal) return;
    // An empty list is never believed, so only the last space itself can tell that it is gone.
    const isLast = findSpace(app, spaceId) && app.slice(spaceList).get().spaces.length === 1;
    try {
      if (isLast || shownSpaceId(app) === spaceId) return await loadWholeSpace(app, spaceId, signal);
      await app.do.listLoading.refreshSpaces();
      if (login.isCurrent() && !findSpace(app, spaceId)) forgetSpace(app, spaceId);
    } catch (error) {
      if (!login.isCurrent()) return;
      if (hasErrorStatus(error, 404)) forgetSpace(app, spaceId);
      // The pages keep what they have; the next event or reconnect reads again.
      else console.warn("[spaces] the space was not read again", error);
    }
  }

  const followSpace = async (spaceId: string) => runCoalesced(app, `spacePage:${spaceId}`, () => reloadSpace(spaceId));

  return {
    followSpace,
    async followGroup(conversationId, chat) {
      if (chat) return applyConversationToSpaceSnapshot(app, chat);
      const spaceId = findGroupEntry(app.slice(openSpace).get().spaceSnapshot, conversationId)?.conversation.space_id;
      noteGroupChange(app, conversationId, null);
      // A manager of the space who has left a group still manages it.
      if (spaceId) await followSpace(spaceId);
    },
  };
}
