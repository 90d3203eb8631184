// Reads one network camera and offers its picture to a page of this computer. It is told what to do by lines of JSON.
import { createInterface } from "node:readline";
import { parseArgs } from "node:util";
import { asRecord, asText, messageOf } from "../../shared/untrusted.ts";
import { CameraReader } from "./CameraReader.ts";
import { findCamera } from "./findCamera.ts";
import { PictureLink } from "./PictureLink.ts";

/**
 * `source` counts only with `start`, and `answer` only with the action of that name. A `start`
 * without a source gets past the first check and ends in one of the errors further down.
 */
interface Request {
  id: string;
  action: string;
  generation: number;
  source?: { url: string; destinations: string[] };
  answer?: unknown;
}

/** A preview of half a minute is never renewed. */
const LEASE_MS = 35_000;

const { ffmpeg = "ffmpeg" } = parseArgs({ options: { ffmpeg: { type: "string" } } }).values;

/**
 * At most one preview exists at a time. The identity of this object, not the generation number,
 * tells a start that is still waiting whether it has been replaced.
 */
let current: { generation: number; reader: CameraReader; link: PictureLink } | null = null;
let lease: NodeJS.Timeout | undefined;

// Requests are not awaited, so a renewal or a second start is heard while an earlier start still
// waits for its camera. Replies may therefore come in another order, and `id` pairs them.
for await (const line of createInterface(process.stdin)) void serve(JSON.parse(line) as Request);
stop();
// The engine's threads would keep the process for another minute and a half.
process.exit(0);

async function serve(request: Request): Promise<void> {
  const { id, generation } = request;
  try {
    tell({ id, generation, status: "ok", ...(await obey(request)) });
  } catch (error) {
    tell({ id, generation, status: messageOf(error) });
  }
}

async function obey({ action, generation, source, answer }: Request): Promise<object | void> {
  if (action === "start" && source) return start(generation, source);
  if (!current) throw new Error("not_started");
  if (generation !== current.generation) throw new Error("stale_generation");
  if (action === "answer") current.link.accept(asText(asRecord(answer).sdp));
  else if (action === "renew") renew();
  else throw new Error("invalid_command");
}

async function start(generation: number, source: NonNullable<Request["source"]>): Promise<{ offer: string }> {
  // The former preview goes first, even one of the same generation.
  stop();
  const link = new PictureLink();
  const reader = new CameraReader(ffmpeg, (packet) => link.send(packet));
  const own = (current = { generation, reader, link });
  reader.on("failure", (status) => {
    // A late failure of a replaced reader must not stop its successor.
    if (current !== own) return;
    stop();
    tell({ generation, status });
  });
  link.on("open", () => tell({ generation, status: "live" }));
  // The lease begins before the camera is opened, so the time spent on connecting counts towards
  // it.
  renew();
  try {
    await reader.open(await findCamera(source));
    return { offer: await link.offer() };
  } catch (error) {
    // A newer start may have taken over during the awaits, and its preview has to stay.
    if (current === own) stop();
    throw error;
  }
}

function renew(): void {
  clearTimeout(lease);
  lease = setTimeout(() => {
    if (!current) return;
    // Read before stop(), which empties `current`.
    const { generation } = current;
    stop();
    tell({ generation, status: "lease_expired" });
  }, LEASE_MS);
}

function stop(): void {
  clearTimeout(lease);
  current?.reader.close();
  current?.link.close();
  current = null;
}

function tell(message: object): void {
  const resources = { heap_bytes: process.memoryUsage().heapUsed, goroutines: current ? 1 : 0 };
  process.stdout.write(`${JSON.stringify({ ...message, resources })}\n`);
}
