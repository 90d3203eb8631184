import { afterPaint } from "../../runtime/afterPaint.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { composerContent, composerField } from "../drafts/composerState.ts";
import { composerMode, writableConversationId } from "../drafts/draftBinding.ts";
import { insertReplyLinks, type QuoteReference } from "./replyLinks.ts";

/** Whoever quotes brings the code that will tie the quotes to their messages. */
export interface Quotes {
  readonly sources: QuoteReference[];
  readonly link: typeof insertReplyLinks;
}

export async function insertQuote(app: AppRuntime, text: string, messageId: string): Promise<void> {
  const quoted = text.replace(/\r\n?/g, "\n").trim();
  const conversationId = writableConversationId(app);
  if (!quoted || !conversationId) return;
  if (composerMode(app) !== "compose") {
    app.do.drafts.makeRoom();
    // The field takes its new text first.
    await afterPaint();
    if (conversationId !== writableConversationId(app)) return;
  }
  app.resource(composerField).current?.appendQuote(quoted);
  const content = app.resource(composerContent);
  content.quotes ??= { sources: [], link: insertReplyLinks };
  content.quotes.sources.push({ text: quoted, messageId });
  app.do.drafts.focusComposer();
}
