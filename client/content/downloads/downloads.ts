import { isDesktop } from "../../core/desktop/bridge.ts";
import { inTransferPlace } from "../../core/requests/transferPlaces.ts";

const SCHEMES = ["http:", "https:", "blob:", "data:"];
const ATTACHMENT_PATH = /^(\/api)?\/v1\/attachments\/[^/]+$/;
const RELEASE_AFTER_MS = 1000;

/** On the desktop a link would leave for the system's browser, so the bytes are fetched first. */
export async function downloadUrl(url: string, fileName: string, signal?: AbortSignal): Promise<void> {
  if (!isDesktop()) return anchorDownload(url, fileName);
  const file = await inTransferPlace(async () => {
    const response = await fetch(url, { signal });
    if (!response.ok) throw new Error(`HTTP ${response.status}`);
    return response.blob();
  }, signal);
  downloadBlob(file, fileName);
}

export function anchorDownload(url: string, fileName: string): void {
  const address = new URL(url, document.baseURI);
  if (!SCHEMES.includes(address.protocol)) throw new Error("Unsupported download URL");
  if (address.protocol.startsWith("http") && ATTACHMENT_PATH.test(address.pathname)) {
    address.searchParams.set("download", "1");
  }
  const apart = { target: "_blank", rel: "noopener noreferrer", referrerPolicy: "no-referrer" };
  clickLink(address.href, fileName, apart);
}

export function downloadBlob(blob: Blob, fileName: string): void {
  const address = URL.createObjectURL(blob);
  setTimeout(() => URL.revokeObjectURL(address), RELEASE_AFTER_MS);
  clickLink(address, fileName);
}

function clickLink(href: string, fileName: string, more?: Partial<HTMLAnchorElement>): void {
  const link = Object.assign(document.createElement("a"), { href, download: fileName || "download" }, more);
  link.hidden = true;
  document.body.append(link);
  try {
    link.click();
  } finally {
    link.remove();
  }
}
