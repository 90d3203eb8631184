import { requestsGoThroughHost } from "./apiBaseUrl.ts";
import type { Transport } from "./apiRequest.ts";
import { UnsendableError } from "./ApiRequestError.ts";

/**
 * Does what `fetch` does for an upload, and tells of each whole percent that has left, which `fetch` cannot. The host
 * takes in a whole upload before it sends any of it on, so through it no percentage would be true, and none is told.
 */
export function uploadTransport(onPercent: (percent: number) => void): Transport | undefined {
  if (typeof XMLHttpRequest === "undefined") return undefined;
  return (address, { method, headers, body, signal }) =>
    new Promise((resolve, reject) => {
      const request = new XMLHttpRequest();
      let told = -1;
      request.open(method, address);
      request.responseType = "arraybuffer";
      headers.forEach((value, name) => request.setRequestHeader(name, value));
      request.upload.onprogress = ({ loaded, total }) => {
        const percent = Math.floor((100 * loaded) / total);
        if (total > 0 && percent !== told && !requestsGoThroughHost()) onPercent((told = percent));
      };
      request.onload = () => resolve(responseOf(request));
      request.onerror = () => void causeOfFailure(body).then(reject);
      request.onabort = () => reject(signal.reason);
      signal.addEventListener("abort", () => request.abort());
      request.send(body);
    });
}

/** The browser reports a file that has changed on disk just as it does a lost connection. */
async function causeOfFailure(body: unknown): Promise<Error> {
  const files = body instanceof FormData ? [...body.values()].filter((part) => part instanceof File) : [];
  for (const file of files) {
    try {
      await file.slice(0, 1).arrayBuffer();
    } catch (cause) {
      return new UnsendableError(`Файл «${file.name}» изменён или удалён. Прикрепите его заново.`, { cause });
    }
  }
  // The words by which a lost connection is known everywhere else.
  return new TypeError("Failed to fetch");
}

function responseOf(request: XMLHttpRequest): Response {
  const headers = new Headers();
  for (const [, name = "", value = ""] of request.getAllResponseHeaders().matchAll(/^([^:]+): (.*)$/gm)) {
    headers.append(name.trim(), value);
  }
  const bytes = request.response as ArrayBuffer | null;
  return new Response(bytes?.byteLength ? bytes : null, { status: request.status, headers });
}
