import { canEditMessage } from "../../../conversations/drafts/canEditMessage.ts";
import { insertQuote } from "../../../conversations/sending/insertQuote.ts";
import { PencilGlyph, QuoteGlyph, RefreshGlyph, ReplyGlyph } from "../../../look/icons/glyphs.ts";
import { isOwnMessage } from "../../../records/message.ts";
import type { AppRuntime } from "../../../runtime/runtime.ts";
import { isKnownToServer, type MessageCommand } from "../messageFacts.ts";

export const resend: MessageCommand = {
  icon: RefreshGlyph,
  label: () => "Повторить",
  isOffered: ({ message, currentUserId }) =>
    message?.delivery_status === "failed" && isOwnMessage(message, currentUserId),
  run: (app, { messageId }) => app.do.sending.resendFailedMessage(messageId),
};

export const reply: MessageCommand = {
  icon: ReplyGlyph,
  label: () => "Ответить",
  isOffered: (facts) => facts.composerEnabled && isKnownToServer(facts),
  run: (app, { messageId }) => composer(app).selectReplyTarget(messageId),
};

export const quote: MessageCommand = {
  icon: QuoteGlyph,
  label: () => "Цитировать",
  isOffered: (facts) => reply.isOffered(facts) && facts.selectedText !== "",
  run(app, { messageId, selectedText }) {
    app.do.threadModes.clearMessageSelection();
    void insertQuote(app, selectedText, messageId);
  },
};

export const edit: MessageCommand = {
  icon: PencilGlyph,
  label: () => "Редактировать",
  isOffered: ({ message, activeConversation, currentUserId }) =>
    Boolean(message && activeConversation && canEditMessage(message, activeConversation, currentUserId)),
  run: (app, { message }) => message && composer(app).startMessageEdit(message),
};

/** A selection ends first, since its bar stands in the composer's place. */
function composer(app: AppRuntime) {
  app.do.threadModes.clearMessageSelection();
  return app.do.drafts;
}
