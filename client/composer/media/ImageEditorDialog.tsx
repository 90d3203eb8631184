import { useState } from "react";
import { fileEditSignature } from "../../core/media/fileEditMeta.ts";
import { MediaComposerDialog } from "./MediaComposerDialog.tsx";

interface ImageEditorDialogProps {
  /** With its edit record. */
  file: File;
  title: string;
  /** Called only when something was changed. */
  onApply(file: File): Promise<unknown>;
  onClose(): void;
}

/** One picture of a sent message. Until "Готово", its edits exist only here. */
export function ImageEditorDialog({ file, title, onApply, onClose }: ImageEditorDialogProps) {
  const [files, setFiles] = useState([file]);

  async function finish([edited]: File[]) {
    if (edited && fileEditSignature(edited) !== fileEditSignature(file)) await onApply(edited);
    onClose();
  }

  return <MediaComposerDialog files={files} title={title} onChange={setFiles} onSend={finish} onClose={onClose} />;
}
