import { onTestFinished, vi } from "vitest";
import { setSessionRecoverySnapshot, type SessionRecovery } from "../recovery/sessionRecovery.ts";
import { configureAuthRuntime } from "../requests/authRuntime.ts";

export interface StubbedRequest {
  url: string;
  init: RequestInit;
  headers: Headers;
  answer(body: unknown, init?: ResponseInit): void;
  /** Sends the headers now. The body follows when the returned function is called. */
  answerSlowly(init?: ResponseInit): (body: unknown) => void;
  fail(error: Error): void;
}

/** Replaces `fetch` for one test by requests that wait until the test answers them, in any order. */
export function stubServer() {
  const requests: StubbedRequest[] = [];
  const arrivals = new Map<number, (request: StubbedRequest) => void>();
  let taken = 0;

  vi.stubGlobal("fetch", (url: string, init: RequestInit) => {
    const { promise, resolve, reject } = Promise.withResolvers<Response>();
    const whenAborted = (fail: (reason: unknown) => void) =>
      init.signal?.addEventListener("abort", () => fail(new DOMException("The operation was aborted", "AbortError")));
    whenAborted(reject);
    const request: StubbedRequest = {
      url,
      init,
      headers: new Headers(init.headers),
      answer: (body, responseInit) => resolve(new Response(bytesOf(body), responseInit)),
      answerSlowly(responseInit) {
        const { readable, writable } = new TransformStream<Uint8Array, Uint8Array>();
        const writer = writable.getWriter();
        whenAborted((reason) => void writer.abort(reason));
        resolve(new Response(readable, responseInit));
        return (body) => void writer.write(bytesOf(body)).then(() => writer.close());
      },
      fail: reject,
    };
    arrivals.get(requests.push(request) - 1)?.(request);
    return promise;
  });
  onTestFinished(() => {
    vi.unstubAllGlobals();
    configureAuthRuntime(null);
    setSessionRecoverySnapshot(null);
  });

  return {
    requests,
    /** The oldest request that has not been taken yet, as soon as it is made. */
    async next(): Promise<StubbedRequest> {
      const index = taken++;
      return requests[index] ?? new Promise((resolve) => arrivals.set(index, resolve));
    },
  };
}

export function tokenOf(user: string, serial = 1, sessionId = `session-of-${user}`): string {
  return `e30.${btoa(JSON.stringify({ sub: user, session_id: sessionId, exp: serial })).replaceAll("=", "")}.signature`;
}

export function beginRecovery(): void {
  setSessionRecoverySnapshot({ recovery: {} as SessionRecovery, phase: "clearing" });
}

function bytesOf(body: unknown) {
  return new TextEncoder().encode(typeof body === "string" ? body : JSON.stringify(body));
}
