// The input helper for X displays. It is told what to do by lines of JSON, and lets go of everything when they stop.
import { createInterface } from "node:readline";
import type { RemoteControlInput } from "../../shared/remoteControl/inputs.ts";
import { WATCHDOG_MS } from "../../shared/remoteControl/packets.ts";
import { messageOf } from "../../shared/untrusted.ts";
import { type DisplayArea, InputDisplay } from "./InputDisplay.ts";

interface Request {
  id: number;
  op: string;
  display?: DisplayArea;
  event?: RemoteControlInput;
  keys?: string[];
  buttons?: number[];
}

const VERSION = 2;

const display = await InputDisplay.open(() => process.exit(1));
let armed: DisplayArea | null = null;
let watchdog: NodeJS.Timeout | undefined;

// Whoever started it may be gone in the middle of a line, or before an answer. Nothing may stay pressed then either.
process.stdout.on("error", () => {});
for (const signal of ["SIGHUP", "SIGINT", "SIGTERM"]) process.on(signal, () => void end());
const lines = createInterface(process.stdin);
// A stop is heard at once, also while a long text is being typed.
lines.on("line", (line) => {
  if (line.includes('"op":"stop"')) armed = null;
});
try {
  // One at a time, so that everything happens in the order in which it was asked for.
  for await (const line of lines) await serve(JSON.parse(line) as Request);
} finally {
  await end();
}

async function serve(request: Request): Promise<void> {
  let reply: object;
  try {
    reply = { ok: true, ...(await obey(request)) };
    await display.settle();
  } catch (error) {
    reply = { ok: false, error: messageOf(error) };
  }
  process.stdout.write(`${JSON.stringify({ id: request.id, version: VERSION, ...reply })}\n`);
}

async function end(): Promise<never> {
  disarm();
  await display.close();
  process.exit(0);
}

async function obey(request: Request): Promise<object | void> {
  switch (request.op) {
    case "probe":
      return { displays: await display.areas(), permission: true };
    case "permission":
      return { permission: true };
    case "arm":
      return arm(request.display);
    case "heartbeat":
      return watch();
    case "input":
      return apply(request.event);
    case "release":
      return display.letGo();
    case "cleanup":
      for (const code of request.keys ?? []) display.setKey(code, false);
      for (const button of request.buttons ?? []) display.setButton(button, false);
      return;
    case "stop":
      return disarm();
    default:
      throw new Error("unknown operation");
  }
}

async function arm(wanted?: DisplayArea): Promise<void> {
  const known = (await display.areas()).find((area) => JSON.stringify(area) === JSON.stringify(wanted));
  if (!known) throw new Error("display_mismatch");
  armed = known;
  watch();
}

function watch(): void {
  clearTimeout(watchdog);
  if (armed) watchdog = setTimeout(disarm, WATCHDOG_MS);
}

function disarm(): void {
  clearTimeout(watchdog);
  armed = null;
  display.letGo();
}

async function apply(event?: RemoteControlInput): Promise<void> {
  if (!armed || !event) throw new Error("input_denied");
  // Only these have had their place checked, whatever else an input brings along.
  if (event.type === "move" || event.type === "button" || event.type === "wheel") {
    const { x, y, width, height } = armed;
    display.move(x + Math.round(event.x * (width - 1)), y + Math.round(event.y * (height - 1)));
  }
  if (event.type === "button") display.setButton(event.button, event.down);
  else if (event.type === "wheel") display.turnWheel(event);
  else if (event.type === "key") display.setKey(event.code, event.down);
  else if (event.type === "text") await display.type(event.text, () => armed !== null);
}
