import { useState } from "react";
import { editHistoryOf, editStateKey, fileEditSignature } from "../../core/media/editHistory.ts";
import type { AiContext } from "../ai/aiContext.ts";
import { MediaComposerDialog } from "./MediaComposerDialog.tsx";

interface ImageEditorDialogProps {
  /** With its edit record. */
  file: File;
  title: string;
  aiContext?: AiContext;
  onPersistFiles?(files: File[]): Promise<void>;
  /** Called only when something was changed. */
  onApply(file: File): Promise<unknown>;
  onClose(): void;
}

/** One picture of a sent message. Until "Готово", its edits exist only here, unless the AI has had a part in them. */
export function ImageEditorDialog({ file, onApply, onClose, ...dialog }: ImageEditorDialogProps) {
  const [files, setFiles] = useState([file]);

  async function finish([edited]: File[]) {
    if (edited && fileEditSignature(edited) !== fileEditSignature(file)) await onApply(edited);
    onClose();
  }

  return (
    <MediaComposerDialog
      files={files}
      hasUnkeptEdits={files.some((edited) => stateOf(edited) !== stateOf(file))}
      {...dialog}
      onChange={setFiles}
      onSend={finish}
      onClose={onClose}
    />
  );
}

function stateOf(file: File): string {
  return editStateKey(editHistoryOf(file).present);
}
