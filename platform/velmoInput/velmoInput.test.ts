/*
 * Presses a button and a key on a virtual display through the input program, ends the session
 * differently in each case, and waits until the server reports nothing held. armed() prepares
 * this: it starts the display and the program, waits for a first answer, and only then wraps the
 * program in the helper and arms the first display found.
 */
import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { InputHelper } from "../../host/control/InputHelper.ts";
import { startXDisplay, xServer } from "./testing/xDisplay.ts";

const PROGRAM = join(import.meta.dirname, "velmoInput.ts");
/** A key has no place, and one that was smuggled in moves nothing. */
const KEY = { type: "key", code: "ShiftLeft", down: true, x: 0.5, y: 7 };
/**
 * The top right corner: on a screen 1920 wide, x = 1 becomes 1 × (1920 − 1) = 1919.
 */
const BUTTON = { type: "button", x: 1, y: 0, button: 2, down: true };

async function armed() {
  const display = await startXDisplay();
  onTestFinished(() => display[Symbol.asyncDispose]());
  const env = { ...process.env, DISPLAY: display.name };
  const program = spawn(process.execPath, [PROGRAM], { env, stdio: ["pipe", "pipe", "ignore"] });
  // On a busy machine it can take longer to start than the link waits for an answer.
  program.stdin.write('{"id":0,"op":"probe"}\n');
  await once(program.stdout, "data");
  const helper = new InputHelper("", () => program);
  onTestFinished(() => helper.close());
  const { displays } = await helper.request("probe");
  // Input is refused until a display is armed; the same key is accepted later.
  await expect(helper.request("input", { event: KEY })).rejects.toThrow("input_denied");
  await helper.request("arm", { display: (displays as object[])[0] });
  return { display, helper, program };
}

test.skipIf(!xServer).each<[string, (helper: InputHelper, program: ChildProcess) => unknown]>([
  ["is told to", (helper) => helper.request("stop")],
  ["hears no heartbeat for three seconds", () => {}],
  ["loses whoever started it", (helper) => helper.close()],
  ["loses them in the middle of a line", (_, program) => program.stdin?.end('{"id":9,"op":"inp')],
  ["is told to end by the system", (_, program) => program.kill("SIGTERM")],
  ["is told what a former one pressed", (helper) => helper.request("cleanup", { keys: ["ShiftLeft"], buttons: [2] })],
])("everything is let go when the program %s", async (_, end) => {
  const { display, helper, program } = await armed();
  for (const event of [BUTTON, KEY]) await helper.request("input", { event });
  // Proves that both are down, the button and ShiftLeft, since a later 0 would otherwise mean
  // nothing.
  expect([await display.pointer(), await display.held()]).toEqual([{ x: 1919, y: 0 }, 2]);
  await end(helper, program);
  // Polled, because the release happens in another process and in some cases only after a timeout.
  await expect.poll(display.held).toBe(0);
});
