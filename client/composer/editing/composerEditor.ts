import { type HistoryState, registerHistory } from "@lexical/history";
import { registerList } from "@lexical/list";
import {
  BOLD_ITALIC_STAR,
  BOLD_ITALIC_UNDERSCORE,
  BOLD_STAR,
  BOLD_UNDERSCORE,
  CODE,
  HEADING,
  INLINE_CODE,
  ITALIC_STAR,
  ITALIC_UNDERSCORE,
  LINK,
  ORDERED_LIST,
  QUOTE,
  registerMarkdownShortcuts,
  STRIKETHROUGH,
  type Transformer,
  UNORDERED_LIST,
} from "@lexical/markdown";
import { registerRichText } from "@lexical/rich-text";
import {
  $addUpdateTag,
  COLLABORATION_TAG,
  createEditor,
  type LexicalEditor,
  mergeRegister,
  RootNode,
  type TextNode,
} from "lexical";
import { givesAddress } from "../../core/messageText/readMarkdown.ts";
import { formatTyped } from "../markdown/formatSigns.ts";
import { textBeforeCaret } from "../nodes/blocks.ts";
import { composerNodes } from "../nodes/composerNodes.ts";

/** Keystrokes closer together than this are undone as one. */
const UNDO_PAUSE_MS = 1000;

/** Many fence a few words as well. */
const FENCED_WORDS: Transformer = { ...INLINE_CODE, tag: "```" };

/** "+" starts no list here: in a chat it means agreement. A word right behind a fence may be the code itself. */
const TYPING_SHORTCUTS: Transformer[] = [
  HEADING,
  QUOTE,
  { ...UNORDERED_LIST, regExp: /^(\s*)[-*]\s/ },
  ORDERED_LIST,
  { ...CODE, regExpStart: /^(```) / },
  FENCED_WORDS,
  INLINE_CODE,
  BOLD_ITALIC_STAR,
  BOLD_ITALIC_UNDERSCORE,
  BOLD_STAR,
  BOLD_UNDERSCORE,
  ITALIC_STAR,
  ITALIC_UNDERSCORE,
  STRIKETHROUGH,
  { ...LINK, replace: linkToAddress },
];

/** `handlers[type](event)` is no link. */
function linkToAddress(text: TextNode, match: RegExpMatchArray) {
  if (givesAddress({ url: match[2] ?? match[3] ?? "" })) return LINK.replace?.(text, match);
}

/** The shortcuts format the words between any two signs, even in `2*3*4`, but pass over what another writer types. */
function hideLiteralSign(): void {
  const typed = textBeforeCaret();
  if (/[*_~]$/.test(typed) && formatTyped(typed) === null) $addUpdateTag(COLLABORATION_TAG);
}

export function createComposerEditor(): LexicalEditor {
  return createEditor({
    namespace: "velmo-web-rich-composer",
    nodes: composerNodes,
    onError: (error) => console.error("[composer]", error),
    theme: {
      paragraph: "composerRichParagraph",
      code: "composerRichCodeBlock",
      quote: "composerRichQuote",
      text: {
        bold: "composerRichTextBold",
        italic: "composerRichTextItalic",
        strikethrough: "composerRichTextStrike",
        code: "composerRichTextCode",
      },
    },
  });
}

export function registerEditing(editor: LexicalEditor, history: HistoryState): () => void {
  return mergeRegister(
    registerRichText(editor),
    registerHistory(editor, history, UNDO_PAUSE_MS),
    registerList(editor),
    registerMarkdownShortcuts(editor, TYPING_SHORTCUTS),
    editor.registerNodeTransform(RootNode, hideLiteralSign),
  );
}
