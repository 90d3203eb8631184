import { isDesktop } from "../../core/desktop/bridge.ts";
import { desktopPastePlainText } from "../../core/desktop/pastePlainText.ts";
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
const DESKTOP_PLAIN_PASTE_MS = 1500;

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

export async function pasteAsPlainText(composer: ComposerController): Promise<void> {
  const isCurrent = composer.guard();
  try {
    if (isDesktop()) {
      // The page may not read the clipboard there, so the host pastes into whatever has the focus.
      composer.focus();
      composer.plainPasteDeadline = Date.now() + DESKTOP_PLAIN_PASTE_MS;
      if (!(await desktopPastePlainText())) throw new Error("The host refused to paste");
    } else {
      const text = await navigator.clipboard.readText();
      if (isCurrent()) composer.insertText(text);
    }
  } catch {
    composer.plainPasteDeadline = 0;
    composer.props.onPasteFilesError?.("Не удалось прочитать буфер обмена. Используйте Ctrl/⌘+Shift+V.");
  }
}

function choosePaste(clipboard: DataTransfer, plainMode: boolean, composer: ComposerController) {
  const plain = clipboard.getData("text/plain");
  const markdown = clipboard.getData("text/markdown");
  const html = plainMode ? "" : clipboard.getData("text/html");
  const { hasWordLists, hasText, hasFormatting } = analyseClipboardHtml(html);
  const isOwn = clipboard.getData(OWN_FLAVOUR) !== "";
  if (!plainMode && takePastedFiles(clipboard, isOwn || hasText || markdown.trim() !== "", composer)) return "files";
  if (plainMode || composer.editor.read(selectionInCode)) return () => insertPlainText(plain || markdown);
  if (isOwn) return null;
  if (markdown) return () => insertMarkdownAtSelection(markdown);

  if (hasWordLists) {
    void pasteWordDocument(html, plain, composer);
    return "later";
  }
  if (plain === "" || hasFormatting) return null;
  const literal = protectLiteralSigns(plain);
  if (hasMarkdownStructure(literal)) return () => insertMarkdownAtSelection(literal);
  return hasText ? null : () => insertPlainText(plain);
}

/** Its text alone where the code for its lists cannot be had. */
async function pasteWordDocument(html: string, plain: string, composer: ComposerController): Promise<void> {
  const isCurrent = composer.guard();
  const insert = await import("./wordLists.ts").then(
    ({ insertWordDocument }) =>
      () =>
        insertWordDocument(html),
    () => () => insertPlainText(plain),
  );
  if (isCurrent()) composer.mutate(insert);
}
