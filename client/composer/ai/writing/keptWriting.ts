import { composerState } from "../../../conversations/drafts/composerState.ts";
import { readStoredJson, typedKey, writeStored } from "../../../core/storage/webStorage.ts";
import { type AppRuntime, defineResource } from "../../../runtime/runtime.ts";
import { currentUserId } from "../../../session/login.ts";
import { aiContextOf } from "../aiContext.ts";
import { type CoverWork, newCoverWork } from "./usePostCover.ts";
import { type AiAssistantDraft, WritingAssistant } from "./WritingAssistant.ts";

/** What the AI has been asked for in a chat, and what it has made. */
export interface Writing {
  readonly conversationId: string;
  /** The composer's text that the editor was opened for. */
  readonly source: string;
  readonly assistant: WritingAssistant;
  readonly cover: CoverWork;
  /** The `composerSyncKey` when the composer took the post. Once that has changed, the post was sent or given up. */
  postTakenAt?: number;
}

/** By chat. Tokens were paid for it, so it outlives its editor, and the post its page. */
const writings = defineResource("aiWritings", "account", () => new Map<string, Writing>());

/** Another text starts anew, but a post that has not been taken waits beside it. */
export function writingFor(app: AppRuntime, conversationId: string, source: string): Writing {
  const all = app.resource(writings);
  const last = all.get(conversationId);
  const isOver = last?.postTakenAt !== undefined && last.postTakenAt !== app.slice(composerState).get().composerSyncKey;
  const held = isOver ? undefined : last;
  if (held?.source === source) return held;
  const context = aiContextOf(app, conversationId);
  const key = postKey(app, conversationId);
  const post = last ? held?.assistant.unfinishedPost() : (readStoredJson(key) as AiAssistantDraft | undefined);
  const assistant = new WritingAssistant(context, source, post);
  assistant.view.subscribe(({ drafts }, before) => {
    // A late answer must not come back to a device that its person has left.
    if (drafts.post === before.drafts.post || !context.login()) return;
    const unfinished = assistant.unfinishedPost();
    writeStored(key, unfinished ? JSON.stringify(unfinished) : null);
  });
  const writing = { conversationId, source, assistant, cover: held?.cover ?? newCoverWork(context) };
  all.set(conversationId, writing);
  return writing;
}

export function notePostTaken(app: AppRuntime, writing: Writing): void {
  writing.postTakenAt = app.slice(composerState).get().composerSyncKey;
  writeStored(postKey(app, writing.conversationId), null);
}

function postKey(app: AppRuntime, conversationId: string): string {
  return typedKey(currentUserId(app), `post:${conversationId}`);
}
