import type { AttachmentPreview } from "../../../../client/records/message.ts";
import type { OfficeKind, StoredAttachment, StoredFile, StoredPreview } from "../../organisation.ts";

/** An attachment's bytes never change, so neither does its preview. */
const REVISION = 1;
/** Clients save no larger original from a preview. Such a file stays a plain one, so that it can still be had. */
const MAX_ORIGINAL_BYTES = 50 * 1024 * 1024;
const KINDS: [OfficeKind, RegExp][] = [
  ["docx", /\.doc[xm]$/i],
  ["xlsx", /\.xls[xm]$/i],
  ["pptx", /\.ppt[xm]$/i],
];

export function queuedPreview({ name, size }: StoredFile): StoredPreview | undefined {
  const kind = KINDS.find(([, ending]) => ending.test(name))?.[0];
  return kind && size <= MAX_ORIGINAL_BYTES ? { kind, status: "queued" } : undefined;
}

export function isWaiting(preview: StoredPreview | undefined): preview is StoredPreview {
  return preview?.status === "queued" || preview?.status === "processing";
}

export function previewRecord({ id, size, preview }: StoredAttachment): AttachmentPreview | undefined {
  if (!preview) return undefined;
  const isReady = preview.status === "ready";
  return {
    kind: preview.kind,
    status: preview.status,
    security_mode: "server_cdr",
    failure_code: preview.failure,
    revision: REVISION,
    manifest_url: isReady ? previewAddress(id, "manifest") : undefined,
    original_download_allowed: size > 0 && !isWaiting(preview),
    original_download_requires_warning: !isReady,
  };
}

export function previewAddress(attachmentId: string, part: string): string {
  return `/v1/attachments/${attachmentId}/preview/${part}?revision=${REVISION}`;
}
