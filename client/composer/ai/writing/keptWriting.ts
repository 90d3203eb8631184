import { composerState } from "../../../conversations/drafts/composerState.ts";
import { type AppRuntime, defineResource } from "../../../runtime/runtime.ts";
import { aiContextOf } from "../aiContext.ts";
import { type CoverWork, newCoverWork } from "./usePostCover.ts";
import { WritingAssistant } from "./WritingAssistant.ts";

/** What the AI has been asked for in a chat, and what it has made. */
export interface Writing {
  /** The composer's text that the editor was opened for. */
  readonly source: string;
  readonly assistant: WritingAssistant;
  readonly cover: CoverWork;
  /** The `composerSyncKey` when the composer took the post. Once that has changed, the post was sent or given up. */
  postTakenAt?: number;
}

/** By chat. Tokens were paid for it, so it outlives its editor. */
const writings = defineResource("aiWritings", "account", () => new Map<string, Writing>());

/** Another text starts anew, but a post that has not been taken waits beside it. */
export function writingFor(app: AppRuntime, conversationId: string, source: string): Writing {
  const all = app.resource(writings);
  const last = all.get(conversationId);
  const isOver = last?.postTakenAt !== undefined && last.postTakenAt !== app.slice(composerState).get().composerSyncKey;
  const held = isOver ? undefined : last;
  if (held?.source === source) return held;
  const context = aiContextOf(app, conversationId);
  const assistant = new WritingAssistant(context, source, held?.assistant.unfinishedPost());
  const writing = { source, assistant, cover: held?.cover ?? newCoverWork(context) };
  all.set(conversationId, writing);
  return writing;
}

export function notePostTaken(app: AppRuntime, writing: Writing): void {
  writing.postTakenAt = app.slice(composerState).get().composerSyncKey;
}
