export type HeaderRecord = Record<string, string | string[]>;

export interface RequestDetails {
  url: string;
  method: string;
  resourceType: string;
  webContentsId?: number;
  initiatorOrigin?: string;
}

interface Verdict {
  cancel?: boolean;
  requestHeaders?: HeaderRecord;
  responseHeaders?: HeaderRecord;
}

type Hook = (details: RequestDetails & Verdict, proceed: (verdict: Verdict) => void) => void;

/** The request hooks of one session. As in the real shell, a second listener replaces the first. */
export class WebRequest {
  #hooks: { beforeRequest?: Hook; beforeSendHeaders?: Hook; headersReceived?: Hook } = {};

  onBeforeRequest(hook: Hook): void {
    this.#hooks.beforeRequest = hook;
  }

  onBeforeSendHeaders(hook: Hook): void {
    this.#hooks.beforeSendHeaders = hook;
  }

  onHeadersReceived(hook: Hook): void {
    this.#hooks.headersReceived = hook;
  }

  /** The headers with which the request leaves; null when it is cancelled. */
  async admit(details: RequestDetails, requestHeaders: HeaderRecord): Promise<HeaderRecord | null> {
    if ((await consult(this.#hooks.beforeRequest, details)).cancel) return null;
    const verdict = await consult(this.#hooks.beforeSendHeaders, { ...details, requestHeaders });
    return verdict.cancel ? null : (verdict.requestHeaders ?? requestHeaders);
  }

  /** The headers that the page gets; null when the reply is cancelled. */
  async receive(details: RequestDetails, responseHeaders: HeaderRecord): Promise<HeaderRecord | null> {
    const verdict = await consult(this.#hooks.headersReceived, { ...details, responseHeaders });
    return verdict.cancel ? null : (verdict.responseHeaders ?? responseHeaders);
  }
}

export function headerEntries(headers: HeaderRecord): { name: string; value: string }[] {
  return Object.entries(headers).flatMap(([name, values]) => [values].flat().map((value) => ({ name, value })));
}

function consult(hook: Hook | undefined, details: RequestDetails & Verdict): Promise<Verdict> {
  return new Promise((resolve) => (hook ? hook(details, resolve) : resolve({})));
}
