// Every request of a page stops here on its way out and on its way back, and is put to the host's handlers.
import { type DevTools, unlessGone } from "../chromium/devTools.ts";
import { SYNC_REQUEST_PATH } from "../page/PreloadWorld.ts";
import { findPage, refusedPopups } from "../windows/openWindows.ts";
import type { WebContents } from "../windows/WebContents.ts";
import { isLoopback, originOf, toHostUrl } from "./addresses.ts";
import { type Session, session as sessions } from "./session.ts";
import { headerEntries, type HeaderRecord, type RequestDetails } from "./webRequest.ts";

interface Paused {
  requestId: string;
  frameId: string;
  resourceType: string;
  request: { url: string; method: string; headers: Record<string, string>; postDataEntries?: { bytes?: string }[] };
  redirectedRequestId?: string;
  responseErrorReason?: string;
  responseStatusCode?: number;
  responseStatusText?: string;
  responseHeaders?: { name: string; value: string }[];
}

interface Exchange {
  browser: DevTools;
  paused: Paused;
  page: WebContents | undefined;
  session: Session;
  details: RequestDetails;
}

/** The `Origin` that Chromium gave each request under way. With the reply it shows only the rewritten one. */
const trueOrigins = new Map<string, string>();

export async function interceptRequests(browser: DevTools): Promise<void> {
  browser.on("Fetch.requestPaused", (paused) => {
    const exchange = describe(browser, paused);
    const isReply = paused.responseStatusCode !== undefined || paused.responseErrorReason !== undefined;
    (isReply ? passReply(exchange) : passRequest(exchange)).catch((error: Error) => {
      unlessGone(error);
      refuse(exchange, "Failed").catch(unlessGone);
    });
  });
  await browser.send("Fetch.enable", { patterns: [{ urlPattern: "http*" }] });
}

function describe(browser: DevTools, paused: Paused): Exchange {
  const { frameId, resourceType, request } = paused;
  const page = findPage((candidate) => candidate.hasFrame(frameId));
  const frameType = frameId === page?.targetId ? "mainFrame" : "subFrame";
  const { Origin: origin, Referer: referer } = request.headers;
  // A form that a secure page posts to this computer hides where it comes from.
  const isHidden = frameType === "subFrame" && resourceType === "Document" && origin === "null";
  const initiator = (isHidden ? undefined : origin) ?? referer ?? page?.getURL() ?? "";
  const details = {
    url: toHostUrl(request.url),
    method: request.method,
    resourceType: resourceType === "Document" ? frameType : resourceType.toLowerCase(),
    webContentsId: page?.id,
    initiatorOrigin: initiator && (originOf(toHostUrl(initiator)) || "null"),
  };
  return { browser, paused, page, session: page?.session ?? sessions.defaultSession, details };
}

async function passRequest(exchange: Exchange): Promise<void> {
  const { browser, paused, page, session, details } = exchange;
  if (refusedPopups.has(paused.frameId)) return refuse(exchange, "Aborted");
  const { url, method } = details;
  if (page && method === "POST" && url.endsWith(SYNC_REQUEST_PATH)) {
    return fulfil(exchange, new Response(await page.world.answerWaitingPage(bodyOf(paused).toString())));
  }
  if (details.resourceType === "mainFrame") {
    // An aborted navigation leaves the page as it is; any other failure would show an error page.
    if (!page?.mayNavigate(url, paused.redirectedRequestId !== undefined)) return refuse(exchange, "Aborted");
  } else if (!mayReachLoopback(exchange)) {
    return refuse(exchange, "AccessDenied");
  }

  const { Origin: origin } = paused.request.headers;
  const ownHeaders = { ...paused.request.headers, ...(origin && { Origin: toHostUrl(origin) }) };
  const handler = session.schemeHandlers.get(new URL(url).protocol.slice(0, -1));
  if (handler) {
    const body = paused.request.postDataEntries && bodyOf(paused);
    return fulfil(exchange, await handler(new Request(url, { method, headers: ownHeaders, body })));
  }
  const headers = await session.webRequest.admit(details, ownHeaders);
  if (!headers) return refuse(exchange, "BlockedByClient");
  const { requestId } = paused;
  if (origin) trueOrigins.set(requestId, origin);
  await browser.send("Fetch.continueRequest", { requestId, headers: headerEntries(headers), interceptResponse: true });
}

/** Only the head passes through here; the body goes straight to the page. */
async function passReply(exchange: Exchange): Promise<void> {
  const { browser, paused, session, details } = exchange;
  const { requestId, responseStatusCode: responseCode } = paused;
  const origin = trueOrigins.get(requestId) ?? "";
  trueOrigins.delete(requestId);
  if (responseCode === undefined) return void (await browser.send("Fetch.continueRequest", { requestId }));

  const received: HeaderRecord = {};
  for (const { name, value } of paused.responseHeaders ?? []) received[name] = [received[name] ?? [], value].flat();
  const headers = await session.webRequest.receive(details, received);
  if (!headers) return refuse(exchange, "BlockedByClient");

  const responseHeaders = headerEntries(headers).map(({ name, value }) => {
    const allowsPage = name.toLowerCase() === "access-control-allow-origin" && value === toHostUrl(origin);
    return { name, value: allowsPage ? origin : value };
  });
  const responsePhrase = paused.responseStatusText || "Unknown";
  await browser.send("Fetch.continueResponse", { requestId, responseCode, responsePhrase, responseHeaders });
}

/** A page from elsewhere needs a permission to call this computer. */
function mayReachLoopback({ page, session, details: { url, initiatorOrigin } }: Exchange): boolean {
  if (!isLoopback(url) || !initiatorOrigin || isLoopback(initiatorOrigin)) return true;
  return session.checkPermission(page ?? null, "loopback-network", initiatorOrigin);
}

/** Chromium takes a made-up reply only whole. */
async function fulfil({ browser, paused }: Exchange, response: Response): Promise<void> {
  await browser.send("Fetch.fulfillRequest", {
    requestId: paused.requestId,
    responseCode: response.status,
    responsePhrase: response.statusText || "Unknown",
    responseHeaders: Array.from(response.headers, ([name, value]) => ({ name, value })),
    body: Buffer.from(await response.arrayBuffer()).toString("base64"),
  });
}

async function refuse(exchange: Exchange, errorReason: "Aborted" | "AccessDenied" | "BlockedByClient" | "Failed") {
  await exchange.browser.send("Fetch.failRequest", { requestId: exchange.paused.requestId, errorReason });
}

function bodyOf({ request }: Paused): Buffer<ArrayBuffer> {
  return Buffer.concat((request.postDataEntries ?? []).map(({ bytes = "" }) => Buffer.from(bytes, "base64")));
}
