import { type HistoryState, registerHistory } from "@lexical/history";
import { $createListItemNode, $isListNode, ListItemNode, registerList } from "@lexical/list";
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
  BEFORE_INPUT_COMMAND,
  COLLABORATION_TAG,
  COMMAND_PRIORITY_HIGH,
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
import { insertPlainText } from "./insertPlainText.ts";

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

/**
 * A sublist gets an item of its own: whoever moves its only point out would lose all that stands beside it. Without a
 * point above, it is a list like any other.
 */
function separateSublist(item: ListItemNode): void {
  const last = item.getLastChild();
  if (!$isListNode(last)) return;
  if (!$isListNode(item.getFirstChild())) item.insertAfter($createListItemNode().append(last));
  else if (!item.getPreviousSibling()) {
    const list = item.getParentOrThrow();
    for (const sublist of item.getChildren()) list.insertBefore(sublist);
    item.remove();
  }
}

/**
 * A phone's keyboard types what it keeps of the clipboard. Of several lines the editor would take in only one, while a
 * line end by itself is Enter.
 */
function insertTypedLines(event: InputEvent): boolean {
  const text = event.data ?? "";
  if (event.inputType !== "insertText" || !/.\n|\n./.test(text)) return false;
  event.preventDefault();
  insertPlainText(text);
  return true;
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
    editor.registerNodeTransform(ListItemNode, separateSublist),
    editor.registerCommand(BEFORE_INPUT_COMMAND, insertTypedLines, COMMAND_PRIORITY_HIGH),
  );
}
