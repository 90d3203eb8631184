import { refreshAllSpaceFolders } from "../../conversations/spaceFolders/spaceFolderLoading.ts";
import { openConversation } from "../../conversations/history/openConversation.ts";
import { apiGetChatImport } from "../../core/endpoints/chatImports.ts";
import { hasErrorStatus } from "../../core/requests/ApiRequestError.ts";
import { abortableDelay } from "../../core/scheduling/abortableDelay.ts";
import type { TelegramImportJob } from "../../records/chatImport.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin } from "../../session/login.ts";
import { isUnderWay } from "./importRules.ts";
import { chatImports, type TelegramImportDialogState } from "./importState.ts";

const POLL_MS = 1500;
/** A large archive takes its time, and nobody looks at the window for that long. */
const QUICK_POLLS = 120;
const SLOW_POLL_MS = 15_000;

/**
 * Resolves once the job has really ended, however long that takes; a poll that fails is only a poll. It goes on with
 * its window closed and over a session's end, for as long as the account stays. Rejects when the job is gone.
 */
export async function pollTelegramImportJob(
  app: AppRuntime,
  id: string,
  begun?: TelegramImportJob,
): Promise<TelegramImportJob> {
  const signal = app.account?.signal;
  let job = begun;
  for (let polls = 0; !job || isUnderWay(job); polls++) {
    await abortableDelay(polls < QUICK_POLLS ? POLL_MS : SLOW_POLL_MS, signal);
    const login = currentLogin(app);
    if (!login) continue;
    try {
      const next = await apiGetChatImport(login.accessToken, id);
      signal?.throwIfAborted();
      job = next;
      updateStaged(app, id, { job });
    } catch (error) {
      if (signal?.aborted || hasErrorStatus(error, 403, 404)) throw error;
    }
  }
  refreshTarget(app, job);
  return job;
}

/** Another import may have taken the window meanwhile. */
export function updateStaged(app: AppRuntime, jobId: string, change: Partial<TelegramImportDialogState>): void {
  const { staged } = app.slice(chatImports).get();
  if (staged?.job?.id === jobId) app.slice(chatImports).set({ staged: { ...staged, ...change } });
}

/** The server tells of it too, but the socket may be away. */
function refreshTarget(app: AppRuntime, { mode, target_conversation_id: chatId }: TelegramImportJob): void {
  void app.do.listLoading.refreshConversationListAnew({ fresh: true });
  if (mode === "forum") void refreshAllSpaceFolders(app, true);
  const openId = app.slice(openConversation).get().activeConversationId;
  if (mode === "forum" || openId === chatId) void app.do.history.refreshConversationMessages({ fresh: true });
}
