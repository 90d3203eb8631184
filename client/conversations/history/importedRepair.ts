import { apiListMessages } from "../../core/endpoints/messages.ts";
import {
  IMPORTED_REPAIR_FETCH_LIMIT,
  repairImportedMessage,
} from "../../core/importedPreviews/repairImportedMessage.ts";
import { hasImportedVideoPreviews } from "../../core/importedPreviews/videoPreviews.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin } from "../../session/login.ts";
import { threadCache } from "./threadCache.ts";

/** Cached imported messages may still show a video's preview as a picture of its own: the server has since mended that. */
export async function repairImportedCachedMessages(app: AppRuntime, signal: AbortSignal) {
  const login = currentLogin(app);
  if (!login || signal.aborted) return;
  for (const cached of app.resource(threadCache).allMessages().filter(hasImportedVideoPreviews)) {
    const { id, conversation_id: conversationId } = cached;
    await repairImportedMessage(cached, {
      isActive: () => !signal.aborted && login.isCurrent(),
      fetch: () =>
        apiListMessages(login.accessToken, conversationId, IMPORTED_REPAIR_FETCH_LIMIT, null, {
          aroundMessageId: id,
          fresh: true,
          signal,
        }),
      // Publishing reaches the cached copy too.
      persist: () => Promise.resolve(),
      publish: ({ attachments }) => app.do.messages.patchMessage(id, conversationId, { attachments }),
    }).catch((error: unknown) => console.warn("[thread] failed to repair an imported message", String(error)));
  }
}
