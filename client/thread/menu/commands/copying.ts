import { extractMessageLinks } from "../../../chats/shared/messageLinks.ts";
import { copyMessageLink } from "../../../conversations/messages/copyMessageLink.ts";
import { copyFormattedText, copyTextToClipboard } from "../../../core/desktop/clipboard.ts";
import { documentHtml } from "../../../core/messageSelection/documentHtml.ts";
import { typedText } from "../../../core/messageText/typedText.ts";
import { CopyGlyph, LinkGlyph } from "../../../look/icons/glyphs.ts";
import { isConfirmedMessage, type Message } from "../../../records/message.ts";
import { messageCopyText, type MessageCommand } from "../messageFacts.ts";

export const copyText: MessageCommand = {
  icon: CopyGlyph,
  label: ({ selectedText }) => (selectedText ? "Копировать выделенный текст" : "Копировать"),
  isOffered: ({ message, selectedText }) => Boolean(selectedText || messageCopyText(message)),
  run(_app, { message, messageId, selectedText }) {
    if (selectedText) {
      const selection = getSelection();
      const html = selection?.rangeCount ? documentHtml(selection.getRangeAt(0)) : "";
      return copyFormattedText(selectedText, html ? { "text/html": html } : {});
    }
    const markdown = messageCopyText(message);
    const text = document.querySelector(`[data-message-id="${CSS.escape(messageId)}"] [data-selection-text]`);
    const shown = new Range();
    if (text) shown.selectNodeContents(text);
    const html = text && documentHtml(shown);
    // The own composer takes the Markdown.
    return copyFormattedText(typedText(markdown), html ? { "text/html": html, "text/markdown": markdown } : {});
  },
};

export const copyLinkToMessage: MessageCommand = {
  icon: LinkGlyph,
  label: () => "Копировать ссылку на сообщение",
  isOffered: ({ message }) => isConfirmedMessage(message),
  run: (app, { message }) => message && copyMessageLink(app, message),
};

export const copyLink: MessageCommand = {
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
