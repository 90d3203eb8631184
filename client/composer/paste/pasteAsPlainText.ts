/*
 * Pastes the clipboard as bare text: on the desktop the host does the pasting, elsewhere the page
 * reads the text and inserts it, unless the guard taken at the start no longer holds. A failure on
 * either path is reported through onPasteFilesError.
 */
import { isDesktop } from "../../core/desktop/bridge.ts";
import { desktopPastePlainText } from "../../core/desktop/clipboard.ts";
import type { ComposerController } from "../ComposerController.ts";

const DESKTOP_PLAIN_PASTE_MS = 1500;

export async function pasteAsPlainText(composer: ComposerController): Promise<void> {
  const isCurrent = composer.guard();
  try {
    if (isDesktop()) {
      // The page may not read the clipboard there, so the host pastes into whatever has the focus.
      composer.focus();
      // Set before the host is asked, so that the deadline already stands while the call is
      // pending.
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
