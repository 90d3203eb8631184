import { AsyncLocalStorage } from "node:async_hooks";
import { setTimeout as sleep } from "node:timers/promises";
import { vi } from "vitest";
import type { AuthRuntimeHandlers } from "../../../core/requests/authRuntime.ts";

/** What happens to a page's next write. */
export type Mishap = "slow request" | "slow answer" | "refused" | "lost request" | "lost answer" | "never sent";

/** One load of the client. Several live in this process, each with its own storage, network and session. */
export interface Page {
  storage: Omit<Storage, "clear">;
  /** A dead page writes nothing, sends nothing and hears nothing. */
  isAlive: boolean;
  /** Its socket seems open, but nothing comes through. */
  isDeaf?: boolean;
  /** No request gets through. */
  isOffline?: boolean;
  mishaps: Mishap[];
  writes: Promise<unknown>[];
  auth?: AuthRuntimeHandlers | null;
  renewal?: Promise<string>;
  /** Lets a broken client spoil its requests. */
  tamper?(request: RequestInit): RequestInit;
}

const SLOW_MS = 60;
const WRITES = /\/(messages|forwards)(\/[^/]+(\/reactions)?)?$/;

const running = new AsyncLocalStorage<Page>();

/** All that `work` starts, however much later, belongs to the page too. */
export const inPage = <Result>(page: Page, work: () => Result): Result => running.run(page, work);

/** In place of the module, which knows one session for the whole process. */
export const authRuntimeByPage = {
  authRuntime: () => running.getStore()?.auth ?? null,
  configureAuthRuntime: (auth?: AuthRuntimeHandlers | null) => void Object.assign(running.getStore() ?? {}, { auth }),
  onAuthRuntimeChange: () => () => {},
  refreshAccessTokenOnce() {
    const page = running.getStore();
    if (!page?.auth) return Promise.reject(new Error("Auth runtime handlers are not configured"));
    return (page.renewal ??= page.auth.refreshAccessToken().finally(() => (page.renewal = undefined)));
  },
};

/** Call it once the server is running. */
export function separatePages() {
  const plainFetch = fetch;
  vi.stubGlobal("fetch", (address: string, request: RequestInit = {}) => {
    const page = running.getStore();
    if (!page) return plainFetch(address, request);
    const isWrite = (request.method ?? "GET") !== "GET" && WRITES.test(address.replace(/\?.*/, ""));
    const post = () => plainFetch(address, page.tamper?.(request) ?? request);
    const answer = fetchFor(page, post, isWrite ? page.mishaps.shift() : undefined);
    if (isWrite) page.writes.push(answer);
    return answer;
  });

  const storage = () => (running.getStore()?.isAlive ? running.getStore()?.storage : undefined);
  vi.stubGlobal("localStorage", {
    get length() {
      return storage()?.length ?? 0;
    },
    key: (index: number) => storage()?.key(index) ?? null,
    getItem: (key: string) => storage()?.getItem(key) ?? null,
    setItem: (key: string, value: string) => storage()?.setItem(key, value),
    removeItem: (key: string) => storage()?.removeItem(key),
  });

  vi.stubGlobal(
    "WebSocket",
    class extends WebSocket {
      readonly #page = running.getStore();
      // A connection is taken from a pool, and would speak in the name of whoever opened it.
      override dispatchEvent(event: Event): boolean {
        const page = this.#page;
        return page?.isAlive && !page.isDeaf ? inPage(page, () => super.dispatchEvent(event)) : true;
      }
    },
  );
}

async function fetchFor(page: Page, post: () => Promise<Response>, mishap: Mishap | undefined) {
  if (page.isOffline) throw new TypeError("Failed to fetch");
  if (mishap === "slow request") await beOvertaken(page);
  if (mishap === "never sent") return new Promise<never>(() => {});
  // A dead page's requests fail rather than hang, or it would keep the locks that all pages of this process share.
  if (!page.isAlive || mishap === "lost request") throw new TypeError("Failed to fetch");
  if (mishap === "refused") return Response.json({ code: "unavailable", message: "Сервер занят." }, { status: 422 });
  const answer = await post();
  if (mishap === "slow answer") await sleep(SLOW_MS);
  if (!page.isAlive || mishap === "lost answer") throw new TypeError("Failed to fetch");
  return answer;
}

/** A write that starts meanwhile gets there first, however slow the machine is. */
async function beOvertaken(page: Page) {
  const next = page.writes.length + 1;
  await sleep(SLOW_MS);
  await Promise.allSettled([page.writes[next]]);
}
