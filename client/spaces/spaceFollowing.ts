import { runCoalesced } from "../conversations/events/sessionLanes.ts";
import { findSpace } from "../conversations/list/conversationList.ts";
import { apiGetSpace } from "../core/endpoints/spaces.ts";
import { hasErrorStatus } from "../core/requests/ApiRequestError.ts";
import { statusLine } from "../frame/status/statusLine.ts";
import type { ConversationSummary } from "../records/conversation.ts";
import type { Space } from "../records/space.ts";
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
  /** Parts with those of the spaces that the user is no longer in, and says so. Tells whether there was one. */
  checkSpaces(spaces: readonly Space[]): Promise<boolean>;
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
    try {
      if (shownSpaceId(app) === spaceId) await loadWholeSpace(app, spaceId, signal);
      else await app.do.listLoading.refreshSpaces();
    } catch (error) {
      if (!login.isCurrent()) return;
      if (hasErrorStatus(error, 403, 404)) await app.do.listLoading.refreshSpaces();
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
    async checkSpaces(spaces) {
      const login = currentLogin(app);
      let hasLost = false;
      for (const space of spaces) {
        if (!login?.isCurrent()) break;
        const failure = await apiGetSpace(login.accessToken, space.id).then(
          () => null,
          (error: unknown) => error,
        );
        if (!hasErrorStatus(failure, 403, 404) || !login.isCurrent()) continue;
        hasLost = true;
        // Told already, or left by the user.
        if (!findSpace(app, space.id)) continue;
        forgetSpace(app, space.id);
        const isLeaving = app.slice(statusLine).get().busy;
        // The server does not tell a space that was deleted from one that has parted with the user.
        if (!isLeaving) app.do.status.setNotice(`Вы больше не состоите в пространстве «${space.title}».`);
      }
      return hasLost;
    },
  };
}
