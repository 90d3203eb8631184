import type { MouseEvent, ReactNode } from "react";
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

const OPEN_APART = "Открыть отдельно";

/** What stands around a file that is read from top to bottom. */
export function DocumentViewer({ children, ...props }: ViewerProps & { children: ReactNode }) {
  const { attachment } = props.item;
  const download = useDownload(attachment, props.assetToken);
  const addressWith = (token: string) => URL.parse(mediaUrl(attachment.url, token) ?? "about:blank", document.baseURI);
  const address = addressWith(props.assetToken);

  async function openApart(event: MouseEvent) {
    event.preventDefault();
    open(addressWith(await acceptedToken(props.assetToken))?.href, "_blank", "noreferrer");
  }

  return (
    <ViewerFrame className="viewer-document" onClose={props.onClose}>
      <ViewerHeader
        {...props}
        mark={<SharedFileIcon filename={attachment.filename} />}
        details={withFileSize(attachmentKindLabel(attachment), attachment.size_bytes)}
      >
        {/* An unsent file's address has the client's own origin, and no server to say that nothing in it may run. */}
        {address?.protocol.startsWith("http") && (
          <a
            className="iconButton"
            href={address.href}
            target="_blank"
            rel="noreferrer"
            aria-label={OPEN_APART}
            title={OPEN_APART}
            onClick={openApart}
          >
            <ExternalLinkGlyph />
          </a>
        )}
        <IconButton icon={DownloadGlyph} label="Скачать" busy={download.busy} onClick={download.start} />
      </ViewerHeader>
      {download.error && <Banner variant="danger">{download.error}</Banner>}
      <div className="viewerPages scrolls" role="region" aria-label="Документ" tabIndex={0} data-autofocus>
        {children}
      </div>
    </ViewerFrame>
  );
}
