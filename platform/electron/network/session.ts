import { EventEmitter } from "node:events";
import type { DevTools } from "../chromium/devTools.ts";
import { findPage } from "../windows/openWindows.ts";
import type { WebContents } from "../windows/WebContents.ts";
import { originOf } from "./addresses.ts";
import { hostFetch } from "./hostFetch.ts";
import { WebRequest } from "./webRequest.ts";

interface PermissionDetails {
  requestingUrl: string;
  mediaTypes?: string[];
}

type SchemeHandler = (request: Request) => Response | Promise<Response>;
type CheckHandler = (
  page: WebContents | null,
  permission: string,
  origin: string,
  details: PermissionDetails,
) => boolean;
type RequestHandler = (
  page: WebContents,
  permission: string,
  answer: (granted: boolean) => void,
  details: PermissionDetails,
) => void;
type DisplayHandler = (request: object, answer: (streams: { video?: unknown } | null) => void) => void;

/** Without handlers everything is granted but the screen, as in the real shell. Chromium saves downloads by itself. */
export class Session extends EventEmitter {
  readonly partition: string;
  readonly webRequest = new WebRequest();
  readonly schemeHandlers = new Map<string, SchemeHandler>();
  readonly protocol = {
    handle: (scheme: string, handler: SchemeHandler) => void this.schemeHandlers.set(scheme, handler),
  };
  readonly fetch = hostFetch;
  readonly #usedOrigins = new Set<string>();
  #check: CheckHandler = () => true;
  #request: RequestHandler = (_page, _permission, answer) => answer(true);
  #display: DisplayHandler = (_request, answer) => answer(null);

  constructor(partition: string) {
    super();
    this.partition = partition;
  }

  setPermissionCheckHandler(handler: CheckHandler): void {
    this.#check = handler;
  }

  setPermissionRequestHandler(handler: RequestHandler): void {
    this.#request = handler;
  }

  setDisplayMediaRequestHandler(handler: DisplayHandler): void {
    this.#display = handler;
  }

  /** All partitions share Chromium's one cache. */
  async clearCache(): Promise<void> {
    await findPage(({ session }) => session === this)?.clearBrowserCache();
  }

  /** A partition in memory needs no open page for it: it is emptied before its next use anyway. */
  async clearStorageData(): Promise<void> {
    await findPage(({ session }) => session === this)?.clearStorage();
  }

  // The rest is for the stand-in itself.

  checkPermission(page: WebContents | null, permission: string, requestingUrl: string): boolean {
    return this.#check(page, permission, originOf(requestingUrl), { requestingUrl });
  }

  requestPermission(page: WebContents, permission: string, mediaTypes?: string[]): Promise<boolean> {
    const details = { requestingUrl: page.getURL(), ...(mediaTypes && { mediaTypes }) };
    return new Promise((resolve) => this.#request(page, permission, resolve, details));
  }

  requestDisplayMedia(): Promise<boolean> {
    return new Promise((resolve) => this.#display({}, (streams) => resolve(Boolean(streams?.video))));
  }

  /** A partition that should live in memory lies on the disk here, and is emptied before its first use in a run. */
  async prepareStorage(page: DevTools, chromiumUrl: string): Promise<void> {
    const origin = originOf(chromiumUrl);
    const isInMemory = this.partition !== "" && !this.partition.startsWith("persist:");
    if (!isInMemory || !origin.endsWith(".localhost") || this.#usedOrigins.has(origin)) return;
    this.#usedOrigins.add(origin);
    await page.send("Storage.clearDataForOrigin", { origin, storageTypes: "all" });
  }
}

const defaultSession = new Session("");
const sessions = new Map([["", defaultSession]]);

export const session = {
  defaultSession,
  fromPartition(partition: string): Session {
    const found = sessions.get(partition) ?? new Session(partition);
    sessions.set(partition, found);
    return found;
  },
};
