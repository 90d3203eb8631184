import { useState } from "react";
import { editHistoryOf, editStateKey, fileEditSignature } from "../../core/media/editHistory.ts";
import type { AiContext } from "../ai/aiContext.ts";
import { MediaComposerDialog } from "./MediaComposerDialog.tsx";

interface ImageEditorDialogProps {
  /** With its edit record, as the draft has it. */
  file: File;
  title: string;
  aiContext?: AiContext;
  onPersistFiles?(files: File[]): Promise<void>;
  /** Called with every edit, and only when something was changed: whatever takes the dialog away costs none. */
  onApply(file: File): Promise<unknown>;
  /** The edits are not wanted after all. */
  onCancel(): void;
  onClose(): void;
}

/** One picture of a sent message. */
export function ImageEditorDialog({ file, onApply, onCancel, onClose, ...dialog }: ImageEditorDialogProps) {
  const [files, setFiles] = useState([file]);

  function change(changed: File[]) {
    setFiles(changed);
    if (changed[0] && stateOf(changed[0]) !== stateOf(files[0] ?? file)) void onApply(changed[0]);
  }

  async function finish([edited]: File[]) {
    if (edited && fileEditSignature(edited) !== fileEditSignature(file)) await onApply(edited);
    onClose();
  }

  return (
    <MediaComposerDialog
      files={files}
      hasUnkeptEdits={files.some((edited) => stateOf(edited) !== stateOf(file))}
      {...dialog}
      onChange={change}
      onSend={finish}
      onClose={onCancel}
    />
  );
}

function stateOf(file: File): string {
  return editStateKey(editHistoryOf(file).present);
}
