type PdfSource = { url: string; httpHeaders: Record<string, string> } | { data: Uint8Array };

interface PdfRequest<Task> {
  url: string;
  desktop: boolean;
  getDocument(options: PdfSource & typeof OPTIONS): Task;
  signal: AbortSignal;
}

const pdfBridgeTimeoutMs = 60_000;
const OPTIONS = { useWorkerFetch: false, useSystemFonts: true };

/** On the desktop the renderer fetches the file itself, and the bridge is asked to wait longer than for a request. */
export async function loadPdfDocument<Task>({ url, desktop, getDocument, signal }: PdfRequest<Task>): Promise<Task> {
  if (desktop) {
    return getDocument({ ...OPTIONS, url, httpHeaders: { "X-Velmo-Bridge-Timeout-Ms": String(pdfBridgeTimeoutMs) } });
  }
  const response = await fetch(url, { signal });
  if (!response.ok) throw new Error(`HTTP ${response.status}`);
  return getDocument({ ...OPTIONS, data: new Uint8Array(await response.arrayBuffer()) });
}
