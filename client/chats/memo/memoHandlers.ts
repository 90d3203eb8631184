import {
  apiAppendToMemo,
  apiEnrichMemo,
  apiRetryMemoOperation,
  apiSaveMemo,
  apiSetMemoAccess,
  apiToggleMemoChecklistLine,
} from "../../core/endpoints/memo.ts";
import { hasErrorStatus } from "../../core/requests/ApiRequestError.ts";
import { newClientRequestId } from "../../core/requests/clientRequestId.ts";
import { describeFailure } from "../../core/requests/networkErrors.ts";
import { joinTexts } from "../../frame/forms/joinTexts.ts";
import { typedForms } from "../../frame/forms/useTyped.ts";
import type { MemoAccessScope, MemoEnrichTarget, MemoOperation } from "../../records/memo.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin } from "../../session/login.ts";
import {
  applyMemoOperation,
  isMemoPageOpen,
  loadMemoOperations,
  MEMO_NOT_UPDATED,
  operationsOf,
  pollMemoOperations,
} from "./memoOperations.ts";
import { changeMemo, chatMemo, memoEdit, memoForm, reloadMemo, settleMemoEdit } from "./memoState.ts";

/** Messages on their way into a chat's memo. */
export interface MemoSource {
  readonly conversationId: string;
  readonly messageIds: readonly string[];
  readonly selectedText?: string;
  /** Through the AI, or word for word. */
  readonly mode: "ai" | "direct";
}

/** Nothing changes a memo in place: the server queues every change, and the memo is read again when it is done. */
export interface MemoHandlers {
  loadConversationMemo(conversationId: string): Promise<void>;
  /** Takes over what others have changed since the edit began. Of lines that both have changed, `overwrite` keeps ours. */
  saveMemo(conversationId: string, overwrite?: boolean): Promise<void>;
  toggleMemoChecklistLine(conversationId: string, line: number, checked: boolean): Promise<void>;
  setMemoAccess(conversationId: string, scope: MemoAccessScope): Promise<void>;
  retryMemoOperation(operation: MemoOperation): Promise<void>;
  /** Resolves to why the server did not take it; empty when it did. */
  appendMessagesToMemo(source: MemoSource, target: MemoEnrichTarget, sectionTitle?: string): Promise<string>;
  applyMemoOperation(operation: MemoOperation): Promise<void>;
}

declare module "../../runtime/runtime.ts" {
  interface Handlers {
    memo: MemoHandlers;
  }
}

type MemoRequest = (accessToken: string, requestId: string) => Promise<MemoOperation>;

export function createMemoHandlers(app: AppRuntime): MemoHandlers {
  async function enqueue(request: MemoRequest): Promise<MemoOperation | undefined> {
    const login = currentLogin(app);
    const operation = login && (await request(login.accessToken, newClientRequestId()));
    if (!operation || !login.isCurrent()) return undefined;
    applyMemoOperation(app, operation);
    void pollMemoOperations(app, operation.conversation_id);
    return operation;
  }

  /** A failure is shown on the chat's memo page. */
  async function onPage(
    conversationId: string,
    failureText: string,
    work: () => Promise<unknown>,
    onFailure?: (error: unknown) => void,
  ) {
    const { account } = app;
    changeMemo(app, conversationId, { error: "" });
    try {
      await work();
    } catch (error) {
      if (app.account !== account) return;
      changeMemo(app, conversationId, { error: describeFailure(error, failureText) });
      onFailure?.(error);
    }
  }

  /** As `onPage`, for what the user changes: whoever has left the page hears of the failure too. */
  const change: typeof onPage = (conversationId, failureText, work) =>
    onPage(conversationId, failureText, work, (error) => {
      if (!isMemoPageOpen(app, conversationId)) app.do.status.showFailedAction(error, failureText);
    });

  async function save(id: string, overwrite?: boolean): Promise<void> {
    const { memo } = chatMemo(app, id);
    const edit = memoEdit(app, id);
    if (!memo || !edit) return;
    const joined = joinTexts(edit, memo.markdown, overwrite);
    // The page asks whose lines are to stay.
    if (joined === undefined) return;
    app.resource(typedForms).type(memoForm(id), { sent: [...(edit.sent ?? []), { typed: edit.text, joined }] });
    try {
      const operation = await enqueue((token, requestId) => apiSaveMemo(token, id, joined, memo.revision, requestId));
      if (!operation) return;
      await pollMemoOperations(app, id);
      const failed = operationsOf(app, id).find((held) => held.id === operation.id);
      if (failed) throw new Error(failed.error_message);
    } catch (error) {
      await reloadMemo(app, id);
      if (chatMemo(app, id).memo?.revision === memo.revision) throw error;
      // Somebody else was quicker.
      return save(id);
    }
    await reloadMemo(app, id);
    // By now a colleague may have saved, too.
    settleMemoEdit(app, id, joined);
  }

  return {
    loadConversationMemo: (id) =>
      onPage(id, "Не удалось открыть заметки", async () => {
        await Promise.all([reloadMemo(app, id), loadMemoOperations(app, id)]);
        void pollMemoOperations(app, id);
      }),

    async saveMemo(id, overwrite) {
      const { account } = app;
      if (chatMemo(app, id).saving) return;
      if (!memoEdit(app, id)) return changeMemo(app, id, { mode: "view" });
      changeMemo(app, id, { saving: true });
      await change(id, "Не удалось сохранить заметки", () => save(id, overwrite));
      if (app.account === account) changeMemo(app, id, { saving: false });
    },

    toggleMemoChecklistLine: (id, line, checked) =>
      change(id, "Не удалось обновить чеклист", () =>
        enqueue((token, requestId) =>
          apiToggleMemoChecklistLine(token, id, line, checked, chatMemo(app, id).memo?.revision ?? 0, requestId),
        ),
      ),

    setMemoAccess: (id, scope) =>
      change(id, "Не удалось обновить доступ к заметкам", () =>
        enqueue((token, requestId) => apiSetMemoAccess(token, id, scope, requestId)),
      ),

    retryMemoOperation: ({ id, conversation_id }) =>
      change(conversation_id, "Не удалось повторить обновление", () =>
        enqueue((token) => apiRetryMemoOperation(token, conversation_id, id)).catch(async (error: unknown) => {
          // The server may have given the operation up, and no event tells of that.
          if (hasErrorStatus(error, 404, 409)) await loadMemoOperations(app, conversation_id);
          throw error;
        }),
      ),

    async appendMessagesToMemo({ conversationId, messageIds, selectedText, mode }, target, sectionTitle = "") {
      try {
        await enqueue((token, requestId) =>
          mode === "ai"
            ? apiEnrichMemo(token, conversationId, target, messageIds, selectedText, sectionTitle, requestId)
            : apiAppendToMemo(token, conversationId, sectionTitle, messageIds, selectedText, requestId),
        );
        return "";
      } catch (error) {
        return describeFailure(error, MEMO_NOT_UPDATED);
      }
    },

    async applyMemoOperation(operation) {
      applyMemoOperation(app, operation);
      const { conversation_id: id, status } = operation;
      if (status !== "succeeded") return pollMemoOperations(app, id);
      // A change that goes through may settle earlier ones that failed, and no event tells of that.
      const hasFailures = operationsOf(app, id).some((held) => held.status === "failed");
      await Promise.all([reloadMemo(app, id), hasFailures && loadMemoOperations(app, id)]).catch((error: unknown) =>
        console.warn("[memo] not read", error),
      );
    },
  };
}
