import { Button } from "../../look/controls/Button.tsx";
import { DocumentGlyph } from "../../look/icons/glyphs.ts";
import { Banner } from "../../look/status/Banner.tsx";
import { EmptyState } from "../../look/status/EmptyState.tsx";
import { useDownload } from "./useDownload.ts";
import { ViewerFrame, ViewerHeader, type ViewerProps } from "./ViewerFrame.tsx";

export function NoPreview(props: ViewerProps) {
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
