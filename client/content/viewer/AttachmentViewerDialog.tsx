import { useEffect, type ComponentType } from "react";
import { FailureBoundary } from "../../frame/layout/FailureBoundary.tsx";
import { lazyCode } from "../../frame/layout/lazyView.tsx";
import { Button } from "../../look/controls/Button.tsx";
import { DocumentGlyph } from "../../look/icons/glyphs.ts";
import { Banner } from "../../look/status/Banner.tsx";
import { EmptyState } from "../../look/status/EmptyState.tsx";
import { useApp, useSlice } from "../../runtime/context.ts";
import { sessionState } from "../../session/sessionState.ts";
import { findAttachmentViews } from "./attachmentViews.ts";
import { MediaViewer } from "./gallery/MediaViewer.tsx";
import { MarkdownViewer } from "./MarkdownViewer.tsx";
import { PdfViewer } from "./PdfViewer.tsx";
import { removalListeners } from "./removedMessages.ts";
import { ViewerFrame, ViewerHeader, type ViewerProps } from "./ViewerFrame.tsx";
import { useDownload } from "./useDownload.ts";
import { attachmentViewer, type ViewerKind } from "./viewerState.ts";

/** A failed load is told by the boundary around this dialog, which also closes it. */
const { View: OfficeViewer } = lazyCode(async () => (await import("../office/OfficeViewer.tsx")).OfficeViewer);

const VIEWERS: Record<ViewerKind, ComponentType<ViewerProps>> = {
  media: MediaViewer,
  pdf: PdfViewer,
  markdown: MarkdownViewer,
  office: OfficeViewer,
  file: NoPreview,
};

export function AttachmentViewerDialog() {
  const app = useApp();
  const { openViewer, closeViewer } = app.do.viewer;
  useEffect(() => void app.resource(removalListeners), [app]);
  const viewer = useSlice(attachmentViewer, (state) => state.viewer);
  const assetToken = useSlice(sessionState, ({ session }) => session?.accessToken ?? "");
  const item = viewer?.items[viewer.index];
  if (!viewer || !item) return null;
  const { kind, items, plainMarkdown, onGoToMessage, onOpenMessageLink } = viewer;
  const Viewer = VIEWERS[kind];
  const special = plainMarkdown ? undefined : findAttachmentViews(app, kind);

  function goToMessage(messageId: string) {
    closeViewer();
    onGoToMessage?.(messageId);
  }

  function openMessageLink(href: string) {
    const followed = onOpenMessageLink?.(href) ?? false;
    if (followed) closeViewer();
    return followed;
  }

  const key = kind === "media" ? kind : item.attachment.id;
  const props: ViewerProps = {
    viewer,
    item,
    assetToken,
    onClose: closeViewer,
    onShow: (index) => items[index] && openViewer({ ...viewer, index }),
    onGoToMessage: onGoToMessage && (() => goToMessage(item.messageId)),
    onOpenMessageLink: openMessageLink,
  };
  const ordinary = <Viewer key={key} {...props} />;
  if (!special) return ordinary;
  return (
    <FailureBoundary key={key} failure={() => ordinary}>
      <special.Viewer {...props}>{ordinary}</special.Viewer>
    </FailureBoundary>
  );
}

function NoPreview(props: ViewerProps) {
  const download = useDownload(props.item.attachment, props.assetToken);
  return (
    <ViewerFrame className="viewer-card" onClose={props.onClose}>
      <ViewerHeader {...props} details={props.item.originLabel} />
      {download.error && <Banner variant="danger">{download.error}</Banner>}
      <EmptyState role="status" icon={DocumentGlyph} title="Предпросмотр этого файла недоступен.">
        <Button busy={download.busy} onClick={download.start}>
          Скачать файл
        </Button>
      </EmptyState>
    </ViewerFrame>
  );
}
