import type { ChangeEvent } from "react";
import { Avatar } from "../../core/avatars/Avatar.tsx";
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
  function take({ target }: ChangeEvent<HTMLInputElement>) {
    const file = target.files?.[0];
    // Emptied, so that choosing the same file again is a change too.
    target.value = "";
    if (file) onFile(file);
  }
  return (
    <label className="photoPicker" title={label}>
      <Avatar kind={kind} title={title} src={src} />
      <i>
        <CameraGlyph size="small" />
      </i>
      <input
        type="file"
        className="srOnly"
        aria-label={label}
        accept="image/*,.heic,.heif,image/heic,image/heif"
        disabled={disabled}
        onChange={take}
      />
    </label>
  );
}
