import { apiListMessages } from "../../core/endpoints/messages.ts";
import {
  IMPORTED_REPAIR_FETCH_LIMIT,
  repairImportedMessage,
} from "../../core/importedPreviews/repairImportedMessage.ts";
import { hasImportedVideoPreviews } from "../../core/importedPreviews/videoPreviews.ts";
import { defineResource, type AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin } from "../../session/login.ts";
import { threadCache } from "./threadCache.ts";

/** Whatever changes about them later comes as an event: a new socket is no reason to ask for them again. */
const checkedImportIds = defineResource("checkedImportIds", "account", () => new Set<string>());

/** Cached imported messages may still show a video's preview as a picture of its own: the server has since mended that. */
export async function repairImportedCachedMessages(app: AppRuntime, signal: AbortSignal) {
  const login = currentLogin(app);
  if (!login || signal.aborted) return;
  const checkedIds = app.resource(checkedImportIds);
  const isActive = () => !signal.aborted && login.isCurrent();
  for (const cached of app.resource(threadCache).allMessages().filter(hasImportedVideoPreviews)) {
    const { id, conversation_id: conversationId } = cached;
    if (checkedIds.has(id)) continue;
    await repairImportedMessage(cached, {
      isActive,
      fetch: () =>
        apiListMessages(login.accessToken, conversationId, IMPORTED_REPAIR_FETCH_LIMIT, null, {
          aroundMessageId: id,
          fresh: true,
          signal,
        }),
      // Publishing reaches the cached copy too.
      persist: () => Promise.resolve(),
      publish: ({ attachments }) => app.do.messages.patchMessage(id, conversationId, { attachments }),
    })
      .then(() => isActive() && checkedIds.add(id))
      .catch((error: unknown) => console.warn("[thread] failed to repair an imported message", String(error)));
  }
}
