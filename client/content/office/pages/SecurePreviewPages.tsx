import { useEffect, useRef, type CSSProperties } from "react";
import { Skeleton } from "../../../look/status/Skeleton.tsx";
import type { PreviewPage, PreviewSearchResult } from "../../../records/securePreview.ts";
import type { PreviewViewProps } from "../previewView.ts";
import { useScrollKeptOnZoom } from "../useScrollKeptOnZoom.ts";
import { useIsNear, usePageRuns, useSecurePreviewImage } from "./pageParts.ts";
import { SecurePreviewTextLayer } from "./SecurePreviewTextLayer.tsx";
import "./SecurePreviewPages.css";

interface PageProps extends Pick<PreviewViewProps, "accessToken" | "query" | "onOpenMessageLink"> {
  page: PreviewPage;
  /** The active result, when it is on this page. */
  result: Extract<PreviewSearchResult, { kind: "page" }> | undefined;
}

const THUMBNAIL_MARGIN = 300;
const PAGE_MARGIN = 800;
const LETTER_RATIO = 8.5 / 11;

export function SecurePreviewPages({ manifest: { pages = [] }, zoom, activeResult, ...view }: PreviewViewProps) {
  const column = useRef<HTMLDivElement>(null);
  useScrollKeptOnZoom(column, zoom);
  const propsOf = (page: PreviewPage): PageProps => ({
    ...view,
    page,
    result: activeResult?.kind === "page" && activeResult.pageId === page.id ? activeResult : undefined,
  });
  return (
    <div className="officePages">
      <nav className="pageThumbs scrolls" aria-label="Миниатюры страниц">
        {pages.map((page) => (
          <SecurePreviewThumbnail key={page.id} {...propsOf(page)} />
        ))}
      </nav>
      <div
        ref={column}
        className="pageColumn scrolls"
        role="region"
        aria-label="Страницы"
        tabIndex={0}
        style={{ "--zoom": zoom } as CSSProperties}
      >
        {pages.map((page) => (
          <SecurePreviewPage key={page.id} {...propsOf(page)} />
        ))}
      </div>
    </div>
  );
}

function SecurePreviewThumbnail({ page, result, accessToken }: PageProps) {
  const ref = useRef<HTMLButtonElement>(null);
  const image = useSecurePreviewImage(page.thumbnailEndpoint, accessToken, useIsNear(ref, THUMBNAIL_MARGIN));
  return (
    <button
      ref={ref}
      type="button"
      aria-label={`Перейти к странице ${page.order + 1}`}
      aria-current={result && "page"}
      onClick={() => document.getElementById(elementId(page))?.scrollIntoView({ behavior: "smooth", block: "start" })}
    >
      <span className="officePage" data-theme="light" style={{ aspectRatio: ratioOf(page) }}>
        <PagePicture image={image} />
      </span>
      {page.order + 1}
    </button>
  );
}

function SecurePreviewPage({ page, result, accessToken, query, onOpenMessageLink }: PageProps) {
  const ref = useRef<HTMLDivElement>(null);
  const isShown = useIsNear(ref, PAGE_MARGIN) || result !== undefined;
  const image = useSecurePreviewImage(page.imageEndpoint, accessToken, isShown);
  const runs = usePageRuns(page.textEndpoint, accessToken, isShown);

  // To the page at once, and to the very line when its text is there.
  useEffect(() => {
    if (!result) return;
    const target = ref.current?.querySelector("[data-active] mark") ?? ref.current;
    target?.scrollIntoView({ behavior: "smooth", block: "center" });
  }, [result, runs]);

  return (
    <div
      ref={ref}
      id={elementId(page)}
      className="officePage"
      data-theme="light"
      role="group"
      aria-label={`Страница ${page.order + 1}`}
      style={{ aspectRatio: ratioOf(page) }}
    >
      <PagePicture image={image} />
      {runs && (
        <SecurePreviewTextLayer
          runs={runs}
          pageRatio={ratioOf(page)}
          query={query}
          activeRunIndex={result?.runIndex}
          onOpenMessageLink={onOpenMessageLink}
        />
      )}
      <span className="pageNumber" aria-hidden>
        {page.order + 1}
      </span>
    </div>
  );
}

function PagePicture({ image }: { image: string | undefined }) {
  return image ? <img src={image} alt="" draggable={false} /> : <Skeleton />;
}

function elementId(page: PreviewPage): string {
  return `secure-office-page-${page.id}`;
}

function ratioOf({ width, height }: PreviewPage): number {
  return width > 0 && height > 0 ? width / height : LETTER_RATIO;
}
