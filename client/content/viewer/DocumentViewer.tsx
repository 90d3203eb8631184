import { useState, type ReactNode } from "react";
import { isDesktop } from "../../core/desktop/bridge.ts";
import { mediaUrl } from "../../core/media/mediaUrl.ts";
import { IconButton } from "../../look/controls/IconButton.tsx";
import { DownloadGlyph, ExternalLinkGlyph } from "../../look/icons/glyphs.ts";
import { Banner } from "../../look/status/Banner.tsx";
import { withFileSize } from "../contentTexts.ts";
import { attachmentKindLabel } from "../files/fileKinds.ts";
import { SharedFileIcon } from "../files/SharedFileIcon.tsx";
import { acceptedToken } from "../media/acceptedToken.ts";
import { useDownload } from "./useDownload.ts";
import { ViewerFrame, ViewerHeader, type ViewerProps } from "./ViewerFrame.tsx";

/** What stands around a file that is read from top to bottom. */
export function DocumentViewer({ children, ...props }: ViewerProps & { children: ReactNode }) {
  const { attachment } = props.item;
  const download = useDownload(attachment, props.assetToken);
  const [failed, setFailed] = useState(false);

  async function openApart() {
    setFailed(false);
    // Only within the press may a page open another one.
    const page = isDesktop() ? null : open("about:blank");
    const address = mediaUrl(attachment.url, await acceptedToken(props.assetToken)) ?? "";
    if (isDesktop()) return void open(address, "_blank", "noreferrer");
    try {
      page?.location.replace(await privateAddress(address, props.viewer.kind === "pdf"));
    } catch (error) {
      console.warn("[viewer] a file was not opened apart", error);
      page?.close();
      setFailed(true);
    }
  }

  return (
    <ViewerFrame className="viewer-document" onClose={props.onClose}>
      <ViewerHeader
        {...props}
        mark={<SharedFileIcon filename={attachment.filename} />}
        details={withFileSize(attachmentKindLabel(attachment), attachment.size_bytes)}
      >
        {/* The host opens no address of the page's own. */}
        {!attachment.url.startsWith("blob:") && (
          <IconButton icon={ExternalLinkGlyph} label="Открыть отдельно" onClick={openApart} />
        )}
        <IconButton icon={DownloadGlyph} label="Скачать" busy={download.busy} onClick={download.start} />
      </ViewerHeader>
      {failed && <Banner variant="danger">Не удалось открыть файл.</Banner>}
      {download.error && <Banner variant="danger">{download.error}</Banner>}
      <div className="viewerPages scrolls" role="region" aria-label="Документ" tabIndex={0} data-autofocus>
        {children}
      </div>
    </ViewerFrame>
  );
}

/**
 * The file's own address holds the session's token, and people send on what stands in the address bar. Nothing in these
 * types runs, whatever the file holds.
 */
async function privateAddress(address: string, isPdf: boolean): Promise<string> {
  const response = await fetch(address);
  if (!response.ok) throw new Error(`HTTP ${response.status}`);
  const type = isPdf ? "application/pdf" : "text/plain;charset=utf-8";
  return URL.createObjectURL(new Blob([await response.arrayBuffer()], { type }));
}
