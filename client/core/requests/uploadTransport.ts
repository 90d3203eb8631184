import type { Transport } from "./apiRequest.ts";

/** Does what `fetch` does for an upload, and tells of each whole percent that has left, which `fetch` cannot. */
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
        if (total > 0 && percent !== told) onPercent((told = percent));
      };
      request.onload = () => resolve(responseOf(request));
      // The words by which a lost connection is known everywhere else.
      request.onerror = () => reject(new TypeError("Failed to fetch"));
      request.onabort = () => reject(signal.reason);
      signal.addEventListener("abort", () => request.abort());
      request.send(body);
    });
}

function responseOf(request: XMLHttpRequest): Response {
  const headers = new Headers();
  for (const [, name = "", value = ""] of request.getAllResponseHeaders().matchAll(/^([^:]+): (.*)$/gm)) {
    headers.append(name.trim(), value);
  }
  const bytes = request.response as ArrayBuffer | null;
  return new Response(bytes?.byteLength ? bytes : null, { status: request.status, headers });
}
