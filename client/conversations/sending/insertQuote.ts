import { afterPaint } from "../../runtime/afterPaint.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { composerField, composerMode, writableConversationId } from "../drafts/composerState.ts";

export async function insertQuote(app: AppRuntime, text: string, messageId: string): Promise<void> {
  const { drafts } = app.do;
  const quoted = text.replace(/\r\n?/g, "\n").trim();
  const conversationId = writableConversationId(app);
  if (!quoted || !conversationId) return;
  if (composerMode(app) !== "compose") {
    drafts.setDraftsAside();
    // The field takes its new text first.
    await afterPaint();
    if (conversationId !== writableConversationId(app)) return;
  }
  app.resource(composerField).current?.appendQuote(quoted);
  const quotes = drafts.composerDraftSnapshot()?.quotes ?? [];
  drafts.changeDraft({ quotes: [...quotes, { text: quoted, messageId }] });
  drafts.focusComposer();
}
