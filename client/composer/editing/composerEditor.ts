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
import { createEditor, type LexicalEditor, mergeRegister } from "lexical";
import { LITERAL_PAIRS } from "../markdown/literalSigns.ts";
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
  ...Object.entries(LITERAL_PAIRS).map(keepLiteralPair),
  BOLD_ITALIC_STAR,
  BOLD_ITALIC_UNDERSCORE,
  BOLD_STAR,
  BOLD_UNDERSCORE,
  ITALIC_STAR,
  ITALIC_UNDERSCORE,
  STRIKETHROUGH,
  LINK,
];

/** Takes the keystroke that would close such a pair and does nothing with it, so that no format gets it. */
function keepLiteralPair([trigger, regExp]: [string, RegExp]): Transformer {
  return { type: "text-match", trigger, regExp, dependencies: [], replace() {} };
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
  );
}
