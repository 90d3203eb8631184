import { getDocument, GlobalWorkerOptions, type PDFDocumentProxy } from "pdfjs-dist";
// oxlint-disable-next-line import/default -- the build turns a file into its address
import workerUrl from "pdfjs-dist/build/pdf.worker.min.mjs?url";
import jbig2Url from "pdfjs-dist/wasm/jbig2.wasm?url";
import openjpegUrl from "pdfjs-dist/wasm/openjpeg.wasm?url";
import { isDesktop } from "../../core/desktop/bridge.ts";

/** Without these decoders a scanned page comes out blank, and nothing says so. */
const DECODERS = new Map([
  ["jbig2.wasm", jbig2Url],
  ["openjpeg.wasm", openjpegUrl],
]);

type PdfSource = { url: string; httpHeaders: Record<string, string> } | { data: Uint8Array };

interface PdfRequest<Task> {
  url: string;
  desktop: boolean;
  getDocument(options: PdfSource & typeof OPTIONS): Task;
  signal: AbortSignal;
}

const pdfBridgeTimeoutMs = 60_000;
const OPTIONS = { useWorkerFetch: false, useSystemFonts: true };

GlobalWorkerOptions.workerSrc = workerUrl;

/** The renderer asks for its files by their plain names, which the build has changed. */
class BinaryDataFactory {
  async fetch({ filename }: { filename: string }): Promise<Uint8Array> {
    const url = DECODERS.get(filename);
    if (!url) throw new Error(`${filename} is not shipped`);
    const response = await fetch(url);
    if (!response.ok) throw new Error(`HTTP ${response.status}`);
    return new Uint8Array(await response.arrayBuffer());
  }
}

/** The document and its worker live until the signal aborts. */
export async function openPdf(url: string, signal: AbortSignal): Promise<PDFDocumentProxy> {
  const task = await loadPdfDocument({
    url,
    signal,
    desktop: isDesktop(),
    getDocument: (options) => getDocument({ ...options, BinaryDataFactory }),
  });
  const destroy = () => void task.destroy();
  if (signal.aborted) destroy();
  else signal.addEventListener("abort", destroy);
  return task.promise;
}

/** On the desktop the renderer fetches the file itself, and the bridge is asked to wait longer than for a request. */
async function loadPdfDocument<Task>({ url, desktop, getDocument, signal }: PdfRequest<Task>): Promise<Task> {
  if (desktop) {
    return getDocument({ ...OPTIONS, url, httpHeaders: { "X-Velmo-Bridge-Timeout-Ms": String(pdfBridgeTimeoutMs) } });
  }
  const response = await fetch(url, { signal });
  if (!response.ok) throw new Error(`HTTP ${response.status}`);
  return getDocument({ ...OPTIONS, data: new Uint8Array(await response.arrayBuffer()) });
}
