import { typedForms } from "../../../frame/forms/useTyped.ts";
import { type AppRuntime, defineResource } from "../../../runtime/runtime.ts";
import { aiContextOf } from "../aiContext.ts";
import { type CoverWork, newCoverWork } from "./usePostCover.ts";
import { type AiAssistantDraft, WritingAssistant } from "./WritingAssistant.ts";

/** The composer's text that the editor was opened for. */
export interface WritingSource {
  readonly conversationId: string;
  readonly textId: string;
  readonly source: string;
}

/** What the AI has been asked for in a chat, and what it has made. */
export interface Writing extends WritingSource {
  readonly assistant: WritingAssistant;
  readonly cover: CoverWork;
}

/** By chat. Tokens were paid for it, so it outlives its editor, and the post a reload. */
const writings = defineResource("aiWritings", "account", () => new Map<string, Writing>());

/** A variant is there again for the same text, and a post for one that was only corrected since. */
export function writingFor(app: AppRuntime, opened: WritingSource): Writing {
  const { conversationId, textId, source } = opened;
  const all = app.resource(writings);
  const held = all.get(conversationId);
  const sameText = held?.textId === textId ? held : undefined;
  if (sameText?.source === source) return sameText;
  const context = aiContextOf(app, conversationId);
  const { forms, type } = app.resource(typedForms);
  const form = postForm(conversationId);
  const kept = forms.getState()[form] as { textId: string; post: AiAssistantDraft } | undefined;
  const assistant = new WritingAssistant(context, source, kept?.textId === textId ? kept.post : undefined);
  assistant.view.subscribe(({ drafts: { post } }, before) => {
    if (post !== before.drafts.post) type(form, { textId, post });
  });
  const writing = { ...opened, assistant, cover: sameText?.cover ?? newCoverWork(context) };
  all.set(conversationId, writing);
  return writing;
}

/** The draft has it now, and the next one starts anew. */
export function forgetPost(app: AppRuntime, conversationId: string): void {
  app.resource(writings).delete(conversationId);
  app.resource(typedForms).forget(postForm(conversationId));
}

function postForm(conversationId: string): string {
  return `post:${conversationId}`;
}
