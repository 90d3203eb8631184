import { typedForms } from "../../../frame/forms/useTyped.ts";
import { type AppRuntime, defineResource } from "../../../runtime/runtime.ts";
import { aiContextOf } from "../aiContext.ts";
import { type CoverWork, newCoverWork } from "./usePostCover.ts";
import { type AiAssistantDraft, WritingAssistant } from "./WritingAssistant.ts";

/** What the AI has been asked for in a chat, and what it has made. */
export interface Writing {
  /** The composer's text that the editor was opened for. */
  readonly source: string;
  readonly assistant: WritingAssistant;
  readonly cover: CoverWork;
}

/** By chat. Tokens were paid for it, so it outlives its editor, and the post a reload. */
const writings = defineResource("aiWritings", "account", () => new Map<string, Writing>());

/** What was made for this text is there again. Another text starts anew. */
export function writingFor(app: AppRuntime, conversationId: string, source: string): Writing {
  const all = app.resource(writings);
  const held = all.get(conversationId);
  if (held?.source === source) return held;
  const context = aiContextOf(app, conversationId);
  const { forms, type } = app.resource(typedForms);
  const form = postForm(conversationId);
  const kept = forms.getState()[form] as { source: string; post: AiAssistantDraft } | undefined;
  const assistant = new WritingAssistant(context, source, kept?.source === source ? kept.post : undefined);
  assistant.view.subscribe(({ drafts: { post } }, before) => {
    if (post !== before.drafts.post) type(form, { source, post });
  });
  const writing = { source, assistant, cover: newCoverWork(context) };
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
