import { spaceList } from "../../conversations/list/conversationList.ts";
import { apiGetMemo } from "../../core/endpoints/memo.ts";
import type { TextEdit } from "../../frame/forms/joinTexts.ts";
import { typedForms } from "../../frame/forms/useTyped.ts";
import type { ConversationSummary } from "../../records/conversation.ts";
import type { ConversationMemo, MemoOperation } from "../../records/memo.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { defineSlice } from "../../runtime/slice.ts";
import { currentLogin } from "../../session/login.ts";
import { isSameMemoText } from "./memoRules.ts";

/** It waits among the typed forms for its author, since any click in the list closes the page. */
export interface MemoEdit extends TextEdit {
  /** Saves that may have been stored, though no answer has said so: the typed text, and what it was joined to. */
  readonly sent?: readonly { readonly typed: string; readonly joined: string }[];
}

export interface ChatMemo {
  readonly memo?: ConversationMemo;
  /** The unfinished and the failed ones, in the server's order. */
  readonly operations?: readonly MemoOperation[];
  /** Grows with every change that arrives. */
  readonly feedbackTick?: number;
  readonly mode?: "view" | "edit";
  readonly saving?: boolean;
  readonly error?: string;
}

export const memos = defineSlice("memos", "account", () => ({
  byChat: {} as Readonly<Record<string, ChatMemo | undefined>>,
}));

export function chatMemo(app: AppRuntime, conversationId: string): ChatMemo {
  return app.slice(memos).get().byChat[conversationId] ?? {};
}

export function changeMemo(app: AppRuntime, conversationId: string, change: ChatMemo): void {
  app
    .slice(memos)
    .set(({ byChat }) => ({ byChat: { ...byChat, [conversationId]: { ...byChat[conversationId], ...change } } }));
}

export function memoForm(conversationId: string): string {
  return `chat-notes:${conversationId}`;
}

export function memoEdit(app: AppRuntime, conversationId: string): MemoEdit | undefined {
  return app.resource(typedForms).forms.getState()[memoForm(conversationId)] as MemoEdit | undefined;
}

export function forgetMemoEdit(app: AppRuntime, conversationId: string): void {
  app.resource(typedForms).forget(memoForm(conversationId));
}

export function isUnfinished({ status }: MemoOperation): boolean {
  return status === "queued" || status === "processing";
}

export function isMemoAvailable(app: AppRuntime, chat: ConversationSummary | undefined): boolean {
  if (!chat || chat.discussion) return false;
  const isRestricted = chat.memo_access_scope === "only_space_users" && chat.space_id;
  return (
    !isRestricted ||
    app
      .slice(spaceList)
      .get()
      .spaces.some(({ id }) => id === chat.space_id)
  );
}

/** Rejects when the server does. A late answer never replaces a newer one. */
export async function reloadMemo(app: AppRuntime, conversationId: string): Promise<void> {
  const login = currentLogin(app);
  if (!login) return;
  const memo = await apiGetMemo(login.accessToken, conversationId);
  if (typeof memo.markdown !== "string") throw new Error("The memo has no text");
  const { memo: held = memo, feedbackTick = 0 } = chatMemo(app, conversationId);
  if (!login.isCurrent() || memo.revision < held.revision) return;
  const isNews = memo.revision > held.revision;
  changeMemo(app, conversationId, { memo, feedbackTick: feedbackTick + (isNews ? 1 : 0) });
  const edit = memoEdit(app, conversationId);
  // Blanks at the end are no edit, and must not hide what a colleague has written.
  if (isNews && edit && isSameMemoText(edit.text, held.markdown)) forgetMemoEdit(app, conversationId);
  settleMemoEdit(app, conversationId, memo.markdown);
}

/** A text that has been stored is no longer an edit. Whoever has typed on since goes on from there. */
export function settleMemoEdit(app: AppRuntime, conversationId: string, stored: string): void {
  const edit = memoEdit(app, conversationId);
  const saved = edit?.sent?.findLast(({ joined }) => joined === stored)?.typed;
  if (edit?.text === (saved ?? stored)) {
    forgetMemoEdit(app, conversationId);
    changeMemo(app, conversationId, { mode: "view", error: "" });
  } else if (saved !== undefined) {
    app.resource(typedForms).type(memoForm(conversationId), { base: saved, sent: [] });
  }
}
