import type { PDFDocumentProxy, PDFPageProxy } from "pdfjs-dist";
import { useEffect, useEffectEvent, useRef, useState } from "react";
import { EmptyState } from "../../look/status/EmptyState.tsx";
import { Spinner } from "../../look/status/Spinner.tsx";
import "./PdfPagesView.css";

interface PdfPagesProps {
  url: string;
  filename: string;
  onError(error: unknown): void;
}

const MAX_SCALE = 1.65;
const MIN_WIDTH_PX = 320;
/** A page may claim any size; a canvas beyond this is refused or fills the memory. */
const MAX_CANVAS_PIXELS = 16_000_000;

/** Only the pages near the screen hold pixels, so a document of a thousand pages costs what one of five does. */
export function PdfPagesView({ url, filename, onError }: PdfPagesProps) {
  const pages = useRef<HTMLDivElement>(null);
  const [opened, setOpened] = useState(false);
  const [pageCount, setPageCount] = useState(0);
  const fail = useEffectEvent(onError);

  useEffect(() => {
    const column = pages.current;
    if (!column) return;
    const closing = new AbortController();
    const { signal } = closing;
    const report = (error: unknown) => signal.aborted || fail(error);
    import("./pdfRenderer.ts")
      .then(({ openPdf }) => openPdf(url, signal))
      .then((pdf) => {
        if (!signal.aborted) setPageCount(pdf.numPages);
        return showPages(pdf, column, filename, signal, report);
      })
      .then(() => setOpened(!signal.aborted), report);
    return () => {
      closing.abort();
      column.replaceChildren();
    };
  }, [url, filename]);

  return (
    <>
      {!opened && (
        <EmptyState
          role="status"
          title="Открываем PDF"
          text={pageCount ? `Страниц: ${pageCount}` : "Загружаем документ..."}
        >
          <Spinner />
        </EmptyState>
      )}
      <div ref={pages} className="pdfPages" role="group" aria-label={filename} />
    </>
  );
}

async function showPages(
  pdf: PDFDocumentProxy,
  column: HTMLElement,
  filename: string,
  signal: AbortSignal,
  onError: (error: unknown) => void,
): Promise<void> {
  // Until a page is drawn it is taken to be like the first.
  const first = (await pdf.getPage(1)).getViewport({ scale: 1 });
  signal.throwIfAborted();
  const canvases = Array.from({ length: pdf.numPages }, (_, index) => {
    const canvas = Object.assign(document.createElement("canvas"), { width: 0, height: 0, role: "img" });
    canvas.ariaLabel = `${filename}, страница ${index + 1}`;
    return reserveRoom(canvas, first);
  });
  const near = new Set<HTMLCanvasElement>();
  let drawing = Promise.resolve();

  async function draw(canvas: HTMLCanvasElement) {
    if (signal.aborted || !near.has(canvas)) return;
    const page = await pdf.getPage(canvases.indexOf(canvas) + 1);
    const natural = page.getViewport({ scale: 1 });
    reserveRoom(canvas, natural);
    const shownScale = Math.min(MAX_SCALE, Math.max(column.clientWidth, MIN_WIDTH_PX) / natural.width);
    const density = Math.min(Math.max(devicePixelRatio, 1), 2);
    const largestScale = Math.sqrt(MAX_CANVAS_PIXELS / (natural.width * natural.height));
    const viewport = page.getViewport({ scale: Math.min(shownScale * density, largestScale) });
    canvas.width = Math.floor(viewport.width);
    canvas.height = Math.floor(viewport.height);
    await page.render({ canvas, viewport }).promise;
    await addText(canvas, page);
    page.cleanup();
  }

  const observer = new IntersectionObserver(
    (entries) => {
      for (const { target, isIntersecting } of entries) {
        const canvas = target as HTMLCanvasElement;
        if (isIntersecting) {
          near.add(canvas);
          drawing = drawing.then(() => draw(canvas)).catch(onError);
        } else if (near.delete(canvas)) {
          drawing = drawing.then(() => void (canvas.width = canvas.height = 0));
        }
      }
    },
    { root: column.closest(".scrolls"), rootMargin: "150% 0px" },
  );
  signal.addEventListener("abort", () => observer.disconnect());
  for (const canvas of canvases) observer.observe(column.appendChild(canvas));
}

/** What stands within a canvas is read by screen readers alone. A scanned page has none, and stays a picture. */
async function addText(canvas: HTMLCanvasElement, page: PDFPageProxy): Promise<void> {
  const { items } = await page.getTextContent();
  const text = items.map((item) => ("str" in item ? item.str + (item.hasEOL ? "\n" : "") : "")).join("");
  const lines = text.split("\n").filter((line) => line.trim());
  canvas.replaceChildren(...lines.map((line) => Object.assign(document.createElement("p"), { textContent: line })));
  if (lines.length > 0) canvas.role = "group";
}

function reserveRoom(canvas: HTMLCanvasElement, page: { width: number; height: number }): HTMLCanvasElement {
  canvas.style.width = `${Math.floor(page.width * MAX_SCALE)}px`;
  canvas.style.aspectRatio = `${page.width} / ${page.height}`;
  return canvas;
}
