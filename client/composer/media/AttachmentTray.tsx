import type { MouseEvent, ReactNode } from "react";
import { formatFileSize } from "../../content/contentTexts.ts";
import { isImageFile } from "../../core/media/attachedFiles.ts";
import { IconButton } from "../../look/controls/IconButton.tsx";
import { CloseGlyph, DocumentGlyph, ImageGlyph, PencilGlyph } from "../../look/icons/glyphs.ts";
import { Spinner } from "../../look/status/Spinner.tsx";
import { useApp } from "../../runtime/context.ts";
import { MediaFileThumbnail } from "./MediaFileThumbnail.tsx";
import "./AttachmentTray.css";

export interface ComposerAttachmentItem {
  id: string;
  name: string;
  sizeBytes?: number;
  canEditImage?: boolean;
  previewUrl?: string;
  localFile?: File;
}

interface AttachmentTrayProps {
  label: string;
  items: readonly ComposerAttachmentItem[];
  /** The picture that is being fetched for the editor. */
  loadingId?: string;
  disabled?: boolean;
  onEdit?(id: string): void;
  onRemove(id: string): void;
  /** Stands before the cards. */
  children?: ReactNode;
}

/** A row of cards above the field: the files of a draft, or the attachments of the message being edited. */
export function AttachmentTray({ label, items, loadingId, disabled, onEdit, onRemove, children }: AttachmentTrayProps) {
  const app = useApp();

  function remove({ currentTarget, detail }: MouseEvent, id: string) {
    const card = currentTarget.parentElement;
    const next = (card?.nextElementSibling ?? card?.previousElementSibling)?.querySelector("button");
    // Whoever has clicked writes on or sends, and neither may take off the next file too.
    if (next && detail === 0) next.focus();
    else app.do.drafts.focusComposer();
    onRemove(id);
  }

  return (
    <section className="attachmentTray" aria-label={label} tabIndex={0}>
      {children}
      {items.map((item) => (
        <div key={item.id} className="trayCard">
          {item.canEditImage && onEdit ? (
            <button
              type="button"
              className="trayEntry"
              title={item.name}
              aria-label={`Изменить фото ${item.name}`}
              aria-busy={item.id === loadingId}
              // Not `disabled`: the focus has to come back to it from the editor.
              aria-disabled={disabled}
              onClick={() => disabled || onEdit(item.id)}
            >
              <Preview item={item} />
              <span className="trayAction">
                {item.id === loadingId ? <Spinner /> : <PencilGlyph size="small" />}
                {item.id === loadingId ? "Загрузка…" : "Изменить"}
              </span>
            </button>
          ) : (
            <div className="trayEntry" title={item.name}>
              <Preview item={item} />
              <span className="trayTexts">
                <strong>{item.name}</strong>
                <small>{item.sizeBytes ? formatFileSize(item.sizeBytes) : "Уже загружено"}</small>
              </span>
            </div>
          )}
          <IconButton
            size="small"
            icon={CloseGlyph}
            label={`Убрать ${item.name}`}
            title="Убрать вложение"
            disabled={disabled}
            onClick={(event) => remove(event, item.id)}
          />
        </div>
      ))}
    </section>
  );
}

function Preview({ item: { localFile, previewUrl, canEditImage } }: { item: ComposerAttachmentItem }) {
  const Mark = canEditImage ? ImageGlyph : DocumentGlyph;
  return (
    <span className="trayPreview">
      {localFile && isImageFile(localFile) ? <MediaFileThumbnail file={localFile} /> : <Mark />}
      {previewUrl && (
        <img src={previewUrl} alt="" draggable={false} onError={(event) => (event.currentTarget.hidden = true)} />
      )}
    </span>
  );
}
