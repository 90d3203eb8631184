/*
 * Carries out the queued changes of a memo and tells people what came of them. Each chat has at
 * most one worker, which takes the first unfinished operation, marks it as processing, waits, and
 * works out the new text from the memo as it is then. Success adds a text to the memo, and failure
 * is kept on the operation. Working out the text changes nothing, so the same function also serves
 * to foresee whether a retry could succeed.
 */
import { setTimeout as sleep } from "node:timers/promises";
import { audience, tell, tellConversation } from "../../chats/announcements.ts";
import { findSeat, type Seat } from "../../chats/membership.ts";
import type { Messenger } from "../../messenger.ts";
import type { Conversation } from "../../organisation.ts";
import { appendToSection, tickTask } from "./memoText.ts";
import { memoOf, memoText, type StoredMemo, type StoredOperation } from "./storedMemos.ts";

/**
 * Both waits are multiplied by the answerPace setting: at 1 a plain change takes 120 ms and an AI
 * one 1200 ms.
 */
const STEP_MS = 120;
const AI_STEP_MS = 1200;
/** Lets a person see a failed job and its retry. */
const FAILS_ONCE = "#сбой";

export const MEMO_CONFLICT = "Заметки уже изменил кто-то другой. Ваш текст не сохранён.";
export const TASK_GONE = "Эту задачу уже изменили. Посмотрите на заметки ещё раз.";

export function seesMemo(messenger: Messenger, { conversation, member }: Seat): boolean {
  if (!conversation.memoForSpaceOnly) return true;
  return messenger.organisation.spaces.get(conversation.spaceId ?? "")?.roles.has(member.user.id) ?? true;
}

/** It has failed on a text that has changed since, so it would fail again. */
export function isHopeless(operation: StoredOperation, memo: StoredMemo): boolean {
  // An enrichment fails by its number of attempts and not by the memo's text, so a retry is always
  // open to it.
  if (operation.record.status !== "failed" || operation.change.kind === "enrich") return false;
  return "failure" in outcomeOf(operation, memoText(memo));
}

/** Returns the function that carries out what is queued in a chat, one operation after the other. */
export function createMemoQueue(messenger: Messenger): (conversation: Conversation) => void {
  // A second worker in the same chat would find the operation under way and apply it twice.
  const working = new Set<Conversation>();

  // Changes the stored record in place but sends a copy. An author who has left the chat is not
  // told, though the change is kept.
  function report({ record, userId }: StoredOperation, change: Partial<StoredOperation["record"]>) {
    Object.assign(record, change);
    messenger.changed();
    const author = findSeat(messenger.organisation, record.conversation_id, userId);
    if (author) tell(messenger, author, "conversation.memo_operation.updated", { ...record });
  }

  async function carryOut(conversation: Conversation, memo: StoredMemo, operation: StoredOperation) {
    const { change } = operation;
    report(operation, { status: "processing", error_message: "" });
    const pause = (change.kind === "enrich" ? AI_STEP_MS : STEP_MS) * messenger.settings.answerPace;
    // Closing the messenger rejects this wait before anything is counted or changed. The operation
    // stays "processing", and the next worker starts it again.
    await sleep(pause, undefined, { signal: messenger.closing });
    operation.attempts += 1;
    // Of two saves queued on the same base, the first changes the text and the second therefore
    // fails here.
    const outcome = outcomeOf(operation, memoText(memo));
    if ("failure" in outcome) {
      operation.failedAt = Date.now();
      return report(operation, { status: "failed", error_message: outcome.failure });
    }

    // An access change adds a text too, equal to the one before, so each success moves the
    // revision on by one.
    memo.texts.push(outcome.markdown);
    memo.updatedAt = Date.now();
    if (change.kind === "access") conversation.memoForSpaceOnly = change.spaceOnly;
    // A save that went through settles the author's earlier saves that did not.
    for (const [key, { record, userId }] of memo.operations) {
      // Only failures of the same kind are settled: a ticked task leaves a failed replacement in
      // place. Failed enrichments stay, to be retried.
      const isSettled = record.status === "failed" && record.kind === change.kind && change.kind !== "enrich";
      if (isSettled && userId === operation.userId) memo.operations.delete(key);
    }
    report(operation, { status: "succeeded" });
    for (const seat of audience(messenger, conversation)) {
      // An access change reaches everyone, also those who have just lost sight of the memo. The
      // new revision goes only to those who see it under the new setting.
      if (change.kind === "access") tellConversation(messenger, seat);
      if (seesMemo(messenger, seat))
        tell(messenger, seat, "conversation.memo.updated", { revision: memo.texts.length - 1 });
    }
  }

  async function work(conversation: Conversation) {
    const memo = memoOf(messenger, conversation);
    // Searches from the start each time, so it finds operations that were added or retried during
    // the last one.
    const next = () => memo.operations.values().find(({ record }) => ["queued", "processing"].includes(record.status));
    for (let operation = next(); operation; operation = next()) await carryOut(conversation, memo, operation);
    // Nothing is awaited between the last search and this line, so no operation can slip in
    // unnoticed.
    working.delete(conversation);
  }

  return (conversation) => {
    if (working.has(conversation)) return;
    working.add(conversation);
    work(conversation).catch((error: unknown) => {
      if (!messenger.closing.aborted) console.error("The memo queue failed", error);
    });
  };
}

function outcomeOf(
  { change, attempts }: StoredOperation,
  markdown: string,
): { markdown: string } | { failure: string } {
  switch (change.kind) {
    case "access":
      return { markdown };
    case "replace":
      return change.base === markdown ? { markdown: change.markdown } : { failure: MEMO_CONFLICT };
    case "checklist": {
      const ticked = tickTask(markdown, change.line, change.task, change.checked);
      return ticked === undefined ? { failure: TASK_GONE } : { markdown: ticked };
    }
    default:
      // The marker fails the first attempt alone; a retry comes with attempts at 2 and goes
      // through.
      if (change.kind === "enrich" && attempts === 1 && change.lines.some((line) => line.includes(FAILS_ONCE)))
        return { failure: "AI не ответил вовремя. Повторите попытку." };
      return { markdown: appendToSection(markdown, change.section, change.lines) };
  }
}
