import { useState } from "react";
import type { AttachmentPreview } from "../../records/message.ts";
import { decodeFileName } from "../contentTexts.ts";
import { SharedFileIcon } from "../files/SharedFileIcon.tsx";
import { ViewerFrame, ViewerHeader, type ViewerProps } from "../viewer/ViewerFrame.tsx";
import { ZoomStepper } from "../viewer/ZoomStepper.tsx";
import { OfficeOriginalDownloadButton } from "./original/OfficeOriginalDownloadButton.tsx";
import { SecureOfficePreview } from "./SecureOfficePreview.tsx";
import "./OfficeViewer.css";

/** A document is never opened here: this shows the harmless copy that the server has made of it. */
export function OfficeViewer(props: ViewerProps) {
  const { item, assetToken } = props;
  const { attachment } = item;
  const [zoom, setZoom] = useState(1);
  const [preview, setPreview] = useState<AttachmentPreview>();
  return (
    <ViewerFrame className="viewer-office" label="Безопасный просмотр документа" onClose={props.onClose}>
      <ViewerHeader {...props} mark={<SharedFileIcon filename={attachment.filename} />} details={item.originLabel}>
        {(preview ?? attachment.preview)?.status === "ready" && (
          <ZoomStepper zoom={zoom} subject="документ" onZoom={setZoom} />
        )}
        <OfficeOriginalDownloadButton
          preview={preview}
          accessToken={assetToken}
          attachmentId={attachment.id}
          filename={decodeFileName(attachment.filename)}
          expectedBytes={attachment.size_bytes}
        />
      </ViewerHeader>
      <SecureOfficePreview
        attachment={attachment}
        accessToken={assetToken}
        zoom={zoom}
        onPreviewChange={setPreview}
        onOpenMessageLink={props.onOpenMessageLink}
      />
    </ViewerFrame>
  );
}
