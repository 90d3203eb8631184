import type { ComposerController } from "../ComposerController.ts";
import { insertMarkdownAtSelection } from "../editing/insertMarkdownAtSelection.ts";
import { insertPlainText } from "../editing/insertPlainText.ts";
import { protectLiteralSigns } from "../markdown/literalSigns.ts";
import { hasMarkdownStructure } from "../markdown/protectMarkdownWhitespace.ts";
import { selectionInCode } from "../nodes/blocks.ts";
import { analyseClipboardHtml } from "./analyseClipboardHtml.ts";
import { takePastedFiles } from "./pastedFiles.ts";

/** What a copy inside any composer puts on the clipboard. */
const OWN_FLAVOUR = "application/x-lexical-editor";
const BROWSER_PLAIN_PASTE_MS = 1000;

/** Runs before the editor's own handler, which is left only its own data and ordinary HTML. */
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
  const { needsRebuilding, hasText, hasFormatting } = analyseClipboardHtml(html);
  const isOwn = clipboard.getData(OWN_FLAVOUR) !== "";
  if (!plainMode && takePastedFiles(clipboard, isOwn || hasText || markdown.trim() !== "", composer)) return "files";
  if (plainMode || composer.editor.read(selectionInCode)) return () => insertPlainText(plain || markdown);
  if (isOwn) return null;
  if (markdown) return () => insertMarkdownAtSelection(markdown);

  if (needsRebuilding) {
    void pasteDocument(html, plain, composer);
    return "later";
  }
  if (plain === "" || hasFormatting) return null;
  const literal = protectLiteralSigns(plain);
  if (hasMarkdownStructure(literal)) return () => insertMarkdownAtSelection(literal);
  // The editor makes a code block of what comes from a code editor. In other HTML it shrinks indentation and columns.
  if (/monospace/i.test(html)) return null;
  // A spreadsheet ends even a single cell with a new line.
  return () => insertPlainText(hasText ? plain.replace(/\r?\n$/, "") : plain);
}

/** Its text alone where the code that rebuilds it cannot be had. What is typed or sent meanwhile costs none of it. */
async function pasteDocument(html: string, plain: string, composer: ComposerController): Promise<void> {
  const { documentKey } = composer.props;
  const insert = await import("./wordLists.ts").then(
    ({ insertDocument }) =>
      () =>
        insertDocument(html),
    () => () => insertPlainText(plain),
  );
  if (composer.props.documentKey === documentKey) composer.mutate(insert);
}
