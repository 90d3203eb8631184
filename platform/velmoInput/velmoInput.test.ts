import { spawn } from "node:child_process";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { InputHelper } from "../../host/control/InputHelper.ts";
import { startXDisplay, xServer } from "./testing/xDisplay.ts";

const PROGRAM = join(import.meta.dirname, "velmoInput.ts");
const KEY = { type: "key", code: "ShiftLeft", down: true };
const BUTTON = { type: "button", x: 1, y: 0, button: 2, down: true };

async function armed() {
  const display = await startXDisplay();
  onTestFinished(() => display[Symbol.asyncDispose]());
  const env = { ...process.env, DISPLAY: display.name };
  const start = () => spawn(process.execPath, [PROGRAM], { env, stdio: ["pipe", "pipe", "ignore"] });
  const helper = new InputHelper("", start);
  onTestFinished(() => helper.close());
  // On a busy machine the first start can take longer than the link waits.
  const { displays } = await vi.waitFor(() => helper.request("probe"), 10_000);
  await expect(helper.request("input", { event: KEY })).rejects.toThrow("input_denied");
  await helper.request("arm", { display: (displays as object[])[0] });
  return { display, helper };
}

test.skipIf(!xServer).each<[string, (helper: InputHelper) => unknown]>([
  ["is told to", (helper) => helper.request("stop")],
  ["hears no heartbeat for three seconds", () => {}],
  ["loses whoever started it", (helper) => helper.close()],
  ["is told what a former one pressed", (helper) => helper.request("cleanup", { keys: ["ShiftLeft"], buttons: [2] })],
])("everything is let go when the program %s", async (_, end) => {
  const { display, helper } = await armed();
  for (const event of [KEY, BUTTON]) await helper.request("input", { event });
  expect([await display.pointer(), await display.held()]).toEqual([{ x: 1919, y: 0 }, 2]);
  await end(helper);
  await expect.poll(display.held).toBe(0);
});
