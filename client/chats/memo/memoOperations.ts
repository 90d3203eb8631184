import { apiListMemoOperations } from "../../core/endpoints/memo.ts";
import { navigation } from "../../frame/navigation/navigationState.ts";
import type { MemoOperation } from "../../records/memo.ts";
import { defineResource, type AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin } from "../../session/login.ts";
import { changeMemo, chatMemo, isUnfinished, reloadMemo } from "./memoState.ts";

export const MEMO_NOT_UPDATED = "Не удалось обновить заметки";

const POLL_MS = 1000;
const MOST_POLLS = 180;

const queues = defineResource("memoQueues", "account", () => ({
  /** The answer to a request may come after the event that says it is done. */
  succeededIds: new Set<string>(),
  /** By chat. */
  polls: new Map<string, Promise<void>>(),
}));

export function applyMemoOperation(app: AppRuntime, operation: MemoOperation): void {
  const { succeededIds } = app.resource(queues);
  if (operation.status === "succeeded") succeededIds.add(operation.id);
  const others = operationsOf(app, operation.conversation_id).filter(({ id }) => id !== operation.id);
  setMemoOperations(app, operation.conversation_id, [...others, operation]);
}

/** A listed operation is unfinished or has failed; one that is no longer listed is done. */
export async function loadMemoOperations(app: AppRuntime, conversationId: string): Promise<void> {
  const login = currentLogin(app);
  if (!login) return;
  const before = operationsOf(app, conversationId);
  const { operations: listed = [] } = await apiListMemoOperations(login.accessToken, conversationId);
  if (!login.isCurrent()) return;
  const newer = operationsOf(app, conversationId).filter((operation) => !before.includes(operation));
  setMemoOperations(app, conversationId, [
    ...listed.filter(({ id }) => !newer.some((held) => held.id === id)),
    ...newer,
  ]);
  const hasFinished = before.some((held) => isUnfinished(held) && !listed.some(({ id }) => id === held.id));
  if (hasFinished) await reloadMemo(app, conversationId);
}

/** Asks once a second until the chat's queue is empty, for events may be lost. One loop serves all who wait. */
export function pollMemoOperations(app: AppRuntime, conversationId: string): Promise<void> {
  const { polls } = app.resource(queues);
  const poll =
    polls.get(conversationId) ?? pollUntilIdle(app, conversationId).finally(() => polls.delete(conversationId));
  polls.set(conversationId, poll);
  return poll;
}

export function operationsOf(app: AppRuntime, conversationId: string): readonly MemoOperation[] {
  return chatMemo(app, conversationId).operations ?? [];
}

async function pollUntilIdle(app: AppRuntime, conversationId: string): Promise<void> {
  const login = currentLogin(app);
  const isWaiting = () => login?.isCurrent() && operationsOf(app, conversationId).some(isUnfinished);
  for (let round = 0; round < MOST_POLLS && isWaiting(); round++) {
    await new Promise((resolve) => setTimeout(resolve, POLL_MS));
    if (!isWaiting()) return;
    await loadMemoOperations(app, conversationId).catch((error: unknown) => console.warn("[memo] poll failed", error));
  }
}

function setMemoOperations(app: AppRuntime, conversationId: string, operations: readonly MemoOperation[]): void {
  const { succeededIds } = app.resource(queues);
  const open = operations.filter(({ id, status }) => status !== "succeeded" && !succeededIds.has(id));
  const awaited = operationsOf(app, conversationId).filter(isUnfinished);
  changeMemo(app, conversationId, { operations: open.sort((a, b) => a.sequence - b.sequence) });

  // Messages are added from the thread, where a failure would otherwise look like a success.
  const hasFailed = open.some(({ id, status }) => status === "failed" && awaited.some((held) => held.id === id));
  if (hasFailed && !isMemoPageOpen(app, conversationId))
    app.do.status.setErrorText(`${MEMO_NOT_UPDATED}. Откройте заметки чата, чтобы повторить.`);
}

export function isMemoPageOpen(app: AppRuntime, conversationId: string): boolean {
  const { detailsPanel: page } = app.slice(navigation).get();
  return page?.type === "conversation-memo" && page.conversationId === conversationId;
}
