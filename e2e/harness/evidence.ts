// What one needs to understand a flow that has failed, also when it fails once in a thousand runs on another machine.
import { mkdir } from "node:fs/promises";
import { join } from "node:path";
import type { BrowserContext, Page, Request } from "playwright";
import { ROOT } from "../../scripts/buildClient.ts";

export interface Evidence {
  pages(): Page[];
  lines: readonly string[];
}

type WatchedWindow = Window & { mediaConnections?: Set<RTCPeerConnection> };

/** Ignored by git. */
const FOLDER = join(ROOT, ".vitest-failures");
const LINES_KEPT = 60;
/** A page that hangs must not take the evidence of the others with it. */
const LOOK_MS = 5000;

/** Of all pages of a context, or of one page. */
export async function gatherEvidence(source: BrowserContext | Page): Promise<Evidence> {
  const lines: string[] = [];
  const began = performance.now();
  const note = (line: string) => {
    if (line.includes(" /assets/")) return;
    lines.push(`${((performance.now() - began) / 1000).toFixed(2).padStart(7)} ${line.slice(0, 400)}`);
    if (lines.length > LINES_KEPT) lines.shift();
  };
  // Both have these events; together their types have no common call.
  const events = source as BrowserContext;
  events.on("console", (line) => note(`${line.type()}: ${line.text()}`));
  events.on("response", (response) => note(`${nameOf(response.request())} ${response.status()}`));
  events.on("requestfailed", (request) => note(`${nameOf(request)} failed: ${request.failure()?.errorText}`));
  const pages = () => ("pages" in source ? source.pages() : [source]);
  await source.addInitScript(rememberConnections);
  // A desktop window has loaded before anyone can watch it. One that is loading again gets the script above.
  for (const page of pages()) page.evaluate(rememberConnections).catch(() => {});
  return { lines, pages };
}

/** Prints what the windows have said and asked for, and photographs them. The pages have to be open still. */
export async function showEvidence(evidence: readonly Evidence[], testName: string): Promise<void> {
  await mkdir(FOLDER, { recursive: true });
  for (const [index, { pages, lines }] of evidence.entries()) {
    const looks = pages().map(async (page, place) => {
      const path = join(FOLDER, `${`${testName} ${index}${place}`.replace(/[^\p{L}\d]+/gu, "-")}.png`);
      const [picture, media] = await Promise.all([
        page.screenshot({ path, timeout: LOOK_MS }).then(
          () => path,
          (error: Error) => `No picture: ${error.message.split("\n")[0]}`,
        ),
        Promise.race([mediaOf(page), new Promise<string>((resolve) => setTimeout(resolve, LOOK_MS, "no answer"))]),
      ]);
      return `${page.url()}\n${picture}\n${media}`;
    });
    console.error(`Window ${index} of «${testName}»:\n${(await Promise.all(looks)).join("\n")}\n${lines.join("\n")}`);
  }
}

/** Without the query, which holds the token. */
function nameOf(request: Request): string {
  return `${request.method()} ${new URL(request.url()).pathname}`;
}

function rememberConnections(): void {
  if (typeof RTCPeerConnection === "undefined") return;
  const connections = ((window as WatchedWindow).mediaConnections = new Set<RTCPeerConnection>());
  const { setRemoteDescription } = RTCPeerConnection.prototype;
  RTCPeerConnection.prototype.setRemoteDescription = function (this: RTCPeerConnection, ...values: unknown[]) {
    connections.add(this);
    return Reflect.apply(setRemoteDescription, this, values) as Promise<void>;
  };
}

/** A line for each media connection: its states, then what each of its tracks does, and how much has come or gone. */
function mediaOf(page: Page): Promise<string> {
  return page
    .evaluate(async () => {
      async function describe({ currentDirection, sender, receiver }: RTCRtpTransceiver): Promise<string> {
        const rows = [...(await sender.getStats()).values(), ...(await receiver.getStats()).values()];
        const streams = rows.filter(({ type }) => type === "outbound-rtp" || type === "inbound-rtp");
        const packets = streams.reduce((sum, row) => sum + (row.packetsSent ?? row.packetsReceived), 0);
        const own = sender.track ? `own ${sender.track.readyState}, ` : "";
        return `${receiver.track.kind} ${currentDirection} (${own}${packets} packets)`;
      }
      const lines = Array.from((window as WatchedWindow).mediaConnections ?? [], async (connection) => {
        const tracks = await Promise.all(connection.getTransceivers().map(describe));
        return `media ${connection.connectionState}, ${connection.iceConnectionState}: ${tracks.join(", ")}`;
      });
      return (await Promise.all(lines)).join("\n");
    })
    .catch((error: Error) => error.message);
}
