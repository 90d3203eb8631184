import { useEffect, useEffectEvent, useState } from "react";
import { apiGetSecurePreview, apiGetSecurePreviewDocument } from "../../core/endpoints/attachments.ts";
import { describeFailure } from "../../core/requests/networkErrors.ts";
import { Button } from "../../look/controls/Button.tsx";
import type { Attachment, AttachmentPreview } from "../../records/message.ts";
import type { SecurePreviewManifest } from "../../records/securePreview.ts";
import { describeSecurePreviewState } from "../files/securePreviewTexts.ts";
import type { PreviewViewProps } from "./previewView.ts";
import { SecurePreviewDocument } from "./SecurePreviewDocument.tsx";
import { SecurePreviewNotice } from "./SecurePreviewNotice.tsx";
import { useRetry } from "./useRetry.ts";

interface SecureOfficePreviewProps extends Pick<PreviewViewProps, "accessToken" | "zoom" | "onOpenMessageLink"> {
  attachment: Attachment;
  onPreviewChange(preview: AttachmentPreview): void;
}

const POLL_MS = 2000;

/** Follows a preview until it is ready or has ended otherwise. */
export function SecureOfficePreview({ attachment, onPreviewChange, ...view }: SecureOfficePreviewProps) {
  const [preview, setPreview] = useState(attachment.preview);
  const [loaded, setLoaded] = useState<{ address: string; manifest: SecurePreviewManifest }>();
  const { attempt, failure, fail, retry } = useRetry(view.accessToken);
  const { status: pushedStatus, failure_code: pushedFailure, revision, updated_at } = attachment.preview ?? {};

  /** Returns whether to ask again. */
  const load = useEffectEvent(async (signal: AbortSignal): Promise<boolean> => {
    try {
      const record = await apiGetSecurePreview(view.accessToken, attachment.id);
      if (signal.aborted) return false;
      setPreview(record);
      onPreviewChange(record);
      const address = record.status === "ready" && record.manifest_url;
      if (!address) setLoaded(undefined);
      // The event that says "ready" may come after the answer that did: the reader keeps their place.
      else if (address !== loaded?.address) {
        const manifest = await apiGetSecurePreviewDocument(view.accessToken, address);
        if (!signal.aborted) setLoaded({ address, manifest });
      }
      return stateOf(record).busy;
    } catch (error) {
      if (!signal.aborted) fail(error);
      return false;
    }
  });
  const forgetFailure = useEffectEvent(() => failure && retry());

  useEffect(() => void forgetFailure(), [pushedStatus, pushedFailure, revision, updated_at]);
  useEffect(() => {
    const cycle = new AbortController();
    let timer: ReturnType<typeof setTimeout> | undefined;
    const ask = async () => {
      if (await load(cycle.signal)) timer = setTimeout(ask, POLL_MS);
    };
    void ask();
    return () => {
      cycle.abort();
      clearTimeout(timer);
    };
  }, [attachment.id, pushedStatus, pushedFailure, revision, updated_at, attempt]);

  if (loaded) return <SecurePreviewDocument key={loaded.address} manifest={loaded.manifest} {...view} />;
  if (failure) {
    const detail = describeFailure(failure.error, "Не удалось загрузить безопасный предпросмотр.");
    return (
      <SecurePreviewNotice title="Не удалось открыть предпросмотр" detail={detail}>
        <Button onClick={retry}>Повторить</Button>
      </SecurePreviewNotice>
    );
  }
  const { title, detail, busy } = stateOf(preview);
  const awaitsManifest = preview?.status === "ready" && Boolean(preview.manifest_url);
  return <SecurePreviewNotice title={title} detail={detail} busy={busy || awaitsManifest} />;
}

function stateOf(preview: AttachmentPreview | undefined) {
  const warns = Boolean(preview?.original_download_allowed && preview.original_download_requires_warning);
  return describeSecurePreviewState(preview?.status ?? "queued", preview?.failure_code ?? "", warns);
}
