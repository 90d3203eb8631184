import { desktopHasClipboardFiles, desktopReadClipboardFiles } from "../../core/desktop/clipboardFiles.ts";
import { dataTransferFiles } from "../../core/media/dataTransferFiles.ts";
import type { ComposerController } from "../ComposerController.ts";

/**
 * Hands the clipboard's files to the host, if they are what was copied. A picture that comes with text is only that
 * text's likeness, as word processors and browsers add it. `isRich` means more than bare text.
 */
export function takePastedFiles(clipboard: DataTransfer, isRich: boolean, composer: ComposerController): boolean {
  const { onPasteFiles } = composer.props;
  if (!onPasteFiles) return false;
  const files = dataTransferFiles(clipboard);
  const hasText = isRich || clipboard.getData("text/plain").trim() !== "";
  // Of files copied in a file manager, the page may see no more than their names.
  const onDesktop = !isRich && (files.length === 0 || hasText) && desktopHasClipboardFiles();
  if (files.length > 0 && (!hasText || onDesktop || files.some(({ type }) => !type.startsWith("image/")))) {
    onPasteFiles(files);
    return true;
  }
  if (onDesktop) void readFromDesktop(composer);
  return onDesktop;
}

async function readFromDesktop(composer: ComposerController): Promise<void> {
  const isCurrent = composer.guard();
  const { files, error } = await desktopReadClipboardFiles();
  if (!isCurrent()) return;
  if (error) composer.props.onPasteFilesError?.(error);
  else if (files.length > 0) composer.props.onPasteFiles?.(files);
}
