import { useEffect, useEffectEvent, useState } from "react";
import { Button } from "../../look/controls/Button.tsx";
import { AlertGlyph, DocumentGlyph } from "../../look/icons/glyphs.ts";
import { EmptyState } from "../../look/status/EmptyState.tsx";
import { Spinner } from "../../look/status/Spinner.tsx";
import { DocumentMarkdown } from "../markdown/DocumentMarkdown.tsx";
import { useMediaAddress } from "../media/useMediaAddress.ts";
import { DocumentViewer } from "./DocumentViewer.tsx";
import type { ViewerProps } from "./ViewerFrame.tsx";

/** Even as plain text, more than this would hold the page for seconds. */
const MAX_BYTES = 1024 * 1024;
const FAILED_TITLE = "Не удалось открыть файл";

export function MarkdownViewer(props: ViewerProps) {
  return (
    <DocumentViewer {...props}>
      {props.item.attachment.size_bytes > MAX_BYTES ? (
        <EmptyState icon={DocumentGlyph} title={FAILED_TITLE} text="Он слишком большой для просмотра. Скачайте его." />
      ) : (
        <MarkdownFile {...props} />
      )}
    </DocumentViewer>
  );
}

function MarkdownFile({ item, assetToken, onOpenMessageLink }: ViewerProps) {
  const { src, failed, onError, retry } = useMediaAddress(item.attachment.url, assetToken);
  const [content, setContent] = useState<string>();
  const fail = useEffectEvent(onError);

  useEffect(() => {
    if (!src || failed) return;
    const closing = new AbortController();
    fetchText(src, closing.signal).then(setContent, (error: unknown) => {
      if (closing.signal.aborted) return;
      console.warn("[viewer] a Markdown file was not loaded", error);
      fail();
    });
    return () => closing.abort();
  }, [src, failed]);

  if (failed) {
    return (
      <EmptyState role="alert" icon={AlertGlyph} title={FAILED_TITLE} text="Не удалось загрузить файл.">
        <Button onClick={retry}>Повторить</Button>
      </EmptyState>
    );
  }
  if (content === undefined) {
    return (
      <EmptyState role="status" title="Загрузка Markdown...">
        <Spinner />
      </EmptyState>
    );
  }
  if (content.includes("\0")) {
    return <EmptyState icon={AlertGlyph} title={FAILED_TITLE} text="В нём не текст. Скачайте его." />;
  }
  if (!content.trim()) return <EmptyState icon={DocumentGlyph} title="Файл пуст" />;
  return (
    <div className="viewerSheet">
      <DocumentMarkdown value={content} onOpenMessageLink={onOpenMessageLink} />
    </div>
  );
}

async function fetchText(address: string, signal: AbortSignal): Promise<string> {
  const response = await fetch(address, { cache: "no-store", signal });
  if (!response.ok) throw new Error(`HTTP ${response.status}`);
  return response.text();
}
