import { Avatar } from "../../core/avatars/Avatar.tsx";
import { PICTURE_TYPES } from "../../core/media/heic.ts";
import { FileInput } from "../../look/controls/FileInput.tsx";
import { CameraGlyph } from "../../look/icons/glyphs.ts";
import "./PhotoPicker.css";

interface PhotoPickerProps {
  label: string;
  kind: string;
  /** Gives the initials while there is no photo. */
  title: string;
  src: string | undefined;
  disabled: boolean;
  onFile: (file: File) => void;
}

export function PhotoPicker({ label, kind, title, src, disabled, onFile }: PhotoPickerProps) {
  return (
    <label className="photoPicker" title={label}>
      <Avatar kind={kind} title={title} src={src} />
      <i>
        <CameraGlyph size="small" />
      </i>
      <FileInput label={label} accept={PICTURE_TYPES} disabled={disabled} onFile={onFile} />
    </label>
  );
}
