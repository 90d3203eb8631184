import { DownloadGlyph } from "../../look/icons/glyphs.ts";
import { Spinner } from "../../look/status/Spinner.tsx";
import type { Attachment } from "../../records/message.ts";
import { decodeFileName, withFileSize } from "../contentTexts.ts";
import { useDownload } from "../viewer/useDownload.ts";
import { attachmentKindLabel, isPdfAttachment, isSecureOfficeAttachment } from "./fileKinds.ts";
import { SharedFileIcon } from "./SharedFileIcon.tsx";
import { describeSecurePreviewState } from "./securePreviewTexts.ts";
import "./MessageFileAttachmentCard.css";

interface CardProps {
  attachment: Attachment;
  accessToken: string;
  /** Absent for a file that no viewer shows: a press then saves it. */
  onOpen?(): void;
}

export function MessageFileAttachmentCard({ attachment, accessToken, onOpen }: CardProps) {
  const download = useDownload(attachment, accessToken);
  const name = decodeFileName(attachment.filename);
  const details = withFileSize(cardLabel(attachment), attachment.size_bytes);

  return (
    <button
      type="button"
      className="messageAttachmentCard"
      title={`${name} · ${details}`}
      disabled={!attachment.url && !attachment.preview}
      onClick={onOpen ?? download.start}
    >
      <SharedFileIcon filename={name} />
      <span>
        <strong>{name}</strong>
        {download.error ? <small role="alert">{download.error}</small> : <small>{details}</small>}
      </span>
      {download.busy ? <Spinner /> : !onOpen && <DownloadGlyph size="small" label="Скачать" />}
    </button>
  );
}

function cardLabel(attachment: Attachment): string {
  const { preview } = attachment;
  if (isPdfAttachment(attachment) || !isSecureOfficeAttachment(attachment)) return attachmentKindLabel(attachment);
  const warns = Boolean(preview?.original_download_allowed && preview.original_download_requires_warning);
  return describeSecurePreviewState(preview?.status ?? "queued", preview?.failure_code ?? "", warns).cardLabel;
}
