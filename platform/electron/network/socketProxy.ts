// Request interception does not see WebSockets, but a proxy for "https" gets them all. The handshake of a `ws:`
// socket is put to the host's hooks here. Whatever is encrypted, `wss:` included, passes unread.
import { once } from "node:events";
import { createServer } from "node:http";
import { type AddressInfo, connect } from "node:net";
import { type Duplex, pipeline } from "node:stream";
import { underTest } from "../mode.ts";
import { findPage } from "../windows/openWindows.ts";
import { isLoopback, toHostUrl } from "./addresses.ts";
import { session } from "./session.ts";
import { headerEntries } from "./webRequest.ts";

const PAGE_TAG = " StandInPage/";

/** A handshake does not say which window it comes from, unless its user agent does. No page can change that one. */
export function tagUserAgent(userAgent: string, pageId: number): string {
  return userAgent + PAGE_TAG + pageId;
}

/** Returns the switches that make Chromium use it. */
export async function startSocketProxy(): Promise<string[]> {
  const proxy = createServer((_request, reply) => reply.writeHead(405).end());
  proxy.on("connect", ({ url: authority = "" }, client) => {
    client.on("error", () => client.destroy());
    tunnel(authority, client).catch(() => client.destroy());
  });
  await once(proxy.listen(0, "127.0.0.1"), "listening");
  const { port } = proxy.address() as AddressInfo;
  return [`--proxy-server=https=http://127.0.0.1:${port}`, "--proxy-bypass-list=<-loopback>"];
}

async function tunnel(authority: string, client: Duplex): Promise<void> {
  const { hostname, port, href } = new URL(`tcp://${authority}`);
  if (underTest && !isLoopback(href)) return void client.destroy();
  client.write("HTTP/1.1 200 Connection Established\r\n\r\n");

  const opening = await readOpening(client);
  const admitted = opening.startsWith("GET ") ? await admitHandshake(authority, opening) : opening;
  if (!admitted) return void client.destroy();
  const server = connect({ host: hostname.replace(/[[\]]/g, ""), port: Number(port), noDelay: true });
  server.write(admitted, "latin1");
  // Either side's end or failure closes both, and the page hears of it from its socket.
  pipeline(client, server, client, () => {});
}

/** The head of a handshake, or the first bytes of anything else. */
async function readOpening(client: Duplex): Promise<string> {
  let opening = "";
  for await (const chunk of client.iterator({ destroyOnReturn: false })) {
    opening += chunk.toString("latin1");
    if (!opening.startsWith("GET ") || opening.endsWith("\r\n\r\n")) break;
  }
  return opening;
}

async function admitHandshake(authority: string, head: string): Promise<string | null> {
  const [requestLine = "", ...lines] = head.trimEnd().split("\r\n");
  const own: Record<string, string> = Object.fromEntries(lines.map((line) => line.split(/: (.*)/, 2)));
  const origin = toHostUrl(own.Origin ?? "");
  const page = findPage(({ id }) => own["User-Agent"]?.endsWith(PAGE_TAG + id) === true);
  const details = {
    url: `ws://${authority}${requestLine.split(" ")[1]}`,
    method: "GET",
    resourceType: "webSocket",
    webContentsId: page?.id,
    initiatorOrigin: origin,
  };
  const headers = await (page?.session ?? session.defaultSession).webRequest.admit(details, { ...own, Origin: origin });
  if (!headers) return null;
  return [requestLine, ...headerEntries(headers).map(({ name, value }) => `${name}: ${value}`), "", ""].join("\r\n");
}
