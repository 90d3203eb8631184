import { extractMessageLinks } from "../../chats/shared/messageLinks.ts";
import { voiceNotes } from "../../composer/voice/voiceNotes.ts";
import { decodeFileName } from "../../content/contentTexts.ts";
import {
  DOWNLOAD_FAILED_TEXT,
  downloadMessageAttachments,
  isDownloadable,
} from "../../content/downloads/downloadMessageAttachments.ts";
import { canEditMessage } from "../../conversations/display/conversationTexts.ts";
import { copyMessageLink } from "../../conversations/messages/copyMessageLink.ts";
import { insertQuote } from "../../conversations/sending/insertQuote.ts";
import { copyFormattedText, copyTextToClipboard } from "../../core/desktop/clipboard.ts";
import { documentOf } from "../../core/messageSelection/documentHtml.ts";
import { typedText } from "../../core/messageText/typedText.ts";
import {
  AlertGlyph,
  CopyGlyph,
  DownloadGlyph,
  LinkGlyph,
  PencilGlyph,
  PinGlyph,
  QuoteGlyph,
  RefreshGlyph,
  ReplyGlyph,
  SelectGlyph,
  TrashGlyph,
  UnreadBubbleGlyph,
} from "../../look/icons/glyphs.ts";
import { isConfirmedMessage, isOwnMessage, type Message } from "../../records/message.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { startDiscussion } from "../discussion/discussionCommands.ts";
import { forward } from "../forwarding/forwardCommands.ts";
import { notes } from "./notes.tsx";
import { readers } from "./readers.tsx";
import {
  canDeleteForEveryone,
  deletionForEveryoneText,
  isKnownToServer,
  type MessageCommand,
  messageCopyText,
  type MessageFacts,
  type MessageMenuView,
} from "./messageFacts.ts";
// The marks on the rows show before the code of the selection's bar has come.
import "../selection/selection.css";

const resend: MessageCommand = {
  icon: RefreshGlyph,
  label: () => "Повторить",
  isOffered: ({ message, currentUserId }) =>
    message?.delivery_status === "failed" && isOwnMessage(message, currentUserId),
  run: (app, { messageId }) => app.do.sending.resendFailedMessage(messageId),
};

const reply: MessageCommand = {
  icon: ReplyGlyph,
  label: () => "Ответить",
  isOffered: (facts) => facts.composerEnabled && isKnownToServer(facts),
  run: (app, { messageId }) => composer(app).selectReplyTarget(messageId),
};

const quote: MessageCommand = {
  icon: QuoteGlyph,
  label: () => "Цитировать",
  isOffered: (facts) => reply.isOffered(facts) && facts.selectedText !== "",
  // The recording stands in the field's place.
  isDisabled: (app, { threadConversationId }) => app.slice(voiceNotes).get().conversationId === threadConversationId,
  run(app, { messageId, selectedText }) {
    app.do.threadModes.clearMessageSelection();
    void insertQuote(app, selectedText, messageId);
  },
};

const edit: MessageCommand = {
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

const copyText: MessageCommand = {
  icon: CopyGlyph,
  label: ({ selectedText }) => (selectedText ? "Копировать выделенный текст" : "Копировать"),
  isOffered: ({ message, selectedText }) => Boolean(selectedText || messageCopyText(message)),
  run(_app, { message, messageId, selectedText }) {
    if (selectedText) return document.execCommand("copy") || copyTextToClipboard(selectedText);
    const markdown = messageCopyText(message);
    const text = document.querySelector(`[data-message-id="${CSS.escape(messageId)}"] [data-selection-text]`);
    const shown = new Range();
    if (text) shown.selectNodeContents(text);
    const html = text && documentOf(shown).html;
    // The own composer takes the Markdown.
    return copyFormattedText(typedText(markdown), html ? { "text/html": html, "text/markdown": markdown } : {});
  },
};

const copyLinkToMessage: MessageCommand = {
  icon: LinkGlyph,
  label: () => "Копировать ссылку на сообщение",
  isOffered: ({ message }) => isConfirmedMessage(message),
  run: (app, { message }) => message && copyMessageLink(app, message),
};

const copyLink: MessageCommand = {
  icon: LinkGlyph,
  label: () => "Копировать ссылку",
  isOffered: ({ message }) => soleLinkOf(message) !== "",
  run: (_app, { message }) => copyTextToClipboard(soleLinkOf(message)),
};

/** The web address in a message, when it has exactly one. A bare "www." may be no more than a name. */
export function soleLinkOf(message: Message | undefined): string {
  const [link = "", ...others] = extractMessageLinks(messageCopyText(message)).filter((one) => /^http/i.test(one));
  return others.length === 0 ? link : "";
}

const download: MessageCommand = {
  icon: DownloadGlyph,
  label: ({ message }) =>
    message?.attachments?.filter(isDownloadable).length === 1 ? "Скачать вложение" : "Скачать вложения",
  isOffered: ({ message }) => Boolean(message?.attachments?.some(isDownloadable)),
  async run(app, { message, assetToken }) {
    const files = message?.attachments ?? [];
    const left = files.filter((file) => !isDownloadable(file)).map(({ filename }) => `«${decodeFileName(filename)}»`);
    if (left.length > 0) {
      app.do.status.setNotice(`Не скачано без проверки: ${left.join(", ")}. Откройте документ, чтобы скачать его.`);
    }
    if (!(await downloadMessageAttachments(app, files, assetToken))) {
      app.do.status.setErrorText(`${DOWNLOAD_FAILED_TEXT} Проверьте соединение и попробуйте снова.`);
    }
  },
};

const pin: MessageCommand = {
  icon: PinGlyph,
  label: (facts) => (isPinned(facts) ? "Открепить" : "Закрепить"),
  isOffered: (facts) => isKnownToServer(facts) && (facts.message?.capabilities?.can_pin ?? true),
  run: (app, facts) =>
    app.do.messageActions.setMessagePinned(facts.threadConversationId, facts.messageId, !isPinned(facts)),
};

const markUnread: MessageCommand = {
  icon: UnreadBubbleGlyph,
  label: () => "Пометить непрочитанным",
  isOffered: isKnownToServer,
  run: (app, { threadConversationId, messageId }) => app.do.reading.markChatUnread(threadConversationId, messageId),
};

const select: MessageCommand = {
  icon: SelectGlyph,
  label: () => "Выбрать",
  isOffered: isKnownToServer,
  run: (app, { messageId }) => app.do.threadModes.toggleMessageSelection(messageId),
};

function isPinned({ activeConversation, messageId }: MessageFacts): boolean {
  return activeConversation?.pinned_messages?.some((pinned) => pinned.message_id === messageId) ?? false;
}

const report: MessageCommand = {
  icon: AlertGlyph,
  label: ({ message }) => (message?.sender_is_virtual ? "Пожаловаться на ответ AI" : "Пожаловаться"),
  isOffered: ({ message, currentUserId }) =>
    Boolean(message && isConfirmedMessage(message) && !isOwnMessage(message, currentUserId)),
  run: (app, { messageId: targetId, message }) =>
    app.do.safety.openReportDialog({
      targetType: "message",
      targetId,
      targetIsAI: Boolean(message?.sender_is_virtual),
    }),
};

const deleteForMe: MessageCommand = {
  icon: TrashGlyph,
  danger: true,
  label: () => "Удалить у меня",
  isOffered: () => true,
  run: (app, { threadConversationId, messageId }) =>
    app.do.messageActions.deleteMessageForMe(threadConversationId, [messageId]),
};

const deleteForAll: MessageCommand = {
  icon: TrashGlyph,
  danger: true,
  label: ({ message }) => deletionForEveryoneText([message]),
  isOffered: (facts) => canDeleteForEveryone(facts.message, facts),
  run: (app, { threadConversationId, messageId }) =>
    app.do.messageActions.deleteOpenChatMessageForAll(threadConversationId, messageId),
};

type Entry = MessageCommand | MessageMenuView;

/** The menu of a message, from the top, with a line between its groups. */
const MESSAGE_COMMANDS: readonly (readonly Entry[])[] = [
  [resend, reply, startDiscussion, readers, copyText, copyLinkToMessage, copyLink, quote, edit, download],
  [notes],
  [pin, forward, markUnread, select],
  [report, deleteForMe, deleteForAll],
];

/** No group is empty. A key names an entry's place in the table, so it stays when a neighbour goes. */
export function offeredCommands(facts: MessageFacts): { key: string; entry: Entry }[][] {
  return MESSAGE_COMMANDS.map((group, row) =>
    group.flatMap((entry, place) => (entry.isOffered(facts) ? { key: `${row}:${place}`, entry } : [])),
  ).filter((group) => group.length > 0);
}
