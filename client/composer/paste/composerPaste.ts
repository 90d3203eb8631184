import { $createCodeNode } from "@lexical/code-core";
import type { ComposerController } from "../ComposerController.ts";
import { startCodeBlockAtFence } from "../editing/blockRules.ts";
import { insertBlocksAtSelection, insertMarkdownAtSelection } from "../editing/insertMarkdownAtSelection.ts";
import { insertPlainText } from "../editing/insertPlainText.ts";
import { protectPastedText } from "../markdown/pastedText.ts";
import { hasMarkdownStructure } from "../markdown/protectMarkdownWhitespace.ts";
import { selectionInCode, textBeforeCaret } from "../nodes/blocks.ts";
import { rawTextNodes } from "../nodes/rawTextNodes.ts";
import { analyseClipboardHtml } from "./analyseClipboardHtml.ts";
import { takePastedFiles } from "./pastedFiles.ts";
import { insertDocument } from "./insertDocument.ts";

/** What a copy inside any composer puts on the clipboard. */
const OWN_FLAVOUR = "application/x-lexical-editor";
/** Tells the language of a copy, where the code editor gives it. */
const CODE_EDITOR_FLAVOUR = "vscode-editor-data";
/**
 * Lines of a diff, a terminal, settings or a program, and a comment above a command such as `sudo` or `Get-Service`.
 * Markdown would read lists and headings into such a text.
 */
const PROGRAM = /^(?:@@ |\$ |#!|# .*\r?\n(?:[a-z]|[A-Z]\w+-)[\w-]*\s|\w+=)|[{}]\r?$|^[ -~\t]*:\r?\n[ \t]/m;
/** A password or a folder's name, whose signs all count, unless it begins as bold text, code or a link does. */
const SINGLE_WORD = /^[^\s*`[]\S*$/;
/** Many paste a command and close the code after it. */
const OPEN_CODE = /(?<!\S)`[^`\n]*$/;
/** Of a spreadsheet: "#" heads its first column, and "-" among sums stands for nothing. */
const CELL = /<td[\s>]/i;
const BROWSER_PLAIN_PASTE_MS = 1000;

/** Runs before the editor's own handler, which is left only its own data and what has no plain text. */
export function handleComposerPaste(event: ClipboardEvent, composer: ComposerController): void {
  const plainMode = Date.now() < composer.plainPasteDeadline;
  composer.plainPasteDeadline = 0;
  const clipboard = event.clipboardData;
  const paste = clipboard && !composer.props.disabled && choosePaste(clipboard, plainMode, composer);
  if (!paste && !composer.props.disabled) return;
  event.preventDefault();
  event.stopPropagation();
  if (typeof paste === "function") composer.mutate(paste);
}

/** The browser pastes by itself after Ctrl+Shift+V; this makes sure that the text is not read as Markdown. */
export function expectPlainPaste(composer: ComposerController): void {
  composer.plainPasteDeadline = Date.now() + BROWSER_PLAIN_PASTE_MS;
}

function choosePaste(clipboard: DataTransfer, plainMode: boolean, composer: ComposerController) {
  const plain = clipboard.getData("text/plain");
  const markdown = clipboard.getData("text/markdown");
  const html = plainMode ? "" : clipboard.getData("text/html");
  const { hasText, hasFormatting, isCode } = analyseClipboardHtml(html);
  const isOwn = clipboard.getData(OWN_FLAVOUR) !== "";
  if (!plainMode && takePastedFiles(clipboard, isOwn || hasText || markdown.trim() !== "", composer)) return "files";
  // Many paste right behind the fence that they have typed.
  composer.tryRule(startCodeBlockAtFence);
  const inCode = composer.editor.read(() => selectionInCode() || OPEN_CODE.test(textBeforeCaret()));
  if (plainMode || inCode) return () => insertPlainText(plain || markdown);
  if (isOwn) return null;
  if (markdown) return () => insertMarkdownAtSelection(markdown);

  // A spreadsheet ends even a single cell with a new line, and the browser a paragraph with two.
  const lines = hasText ? plain.replace(/[\r\n]+$/, "") : plain;
  if (isCode && !clipboard.getData(CODE_EDITOR_FLAVOUR).includes('"markdown"')) {
    // A single line is mostly a name within a sentence.
    if (!lines.includes("\n")) return () => insertPlainText(lines);
    return () => insertBlocksAtSelection([$createCodeNode().splice(0, 0, rawTextNodes(lines))]);
  }
  if (hasFormatting) return () => insertDocument(html);
  if (plain === "") return null;
  const isProgram = PROGRAM.test(plain) && !plain.includes("```");
  if (isProgram || CELL.test(html) || SINGLE_WORD.test(plain.trim())) return () => insertPlainText(lines);
  const literal = protectPastedText(plain);
  if (hasMarkdownStructure(literal)) return () => insertMarkdownAtSelection(literal);
  return () => insertPlainText(lines);
}
