import { expect, onTestFinished, test, vi } from "vitest";
import { createAppRuntime } from "../../runtime/runtime.ts";
import { createStatusHandlers } from "./statusHandlers.ts";
import { statusLine } from "./statusLine.ts";

test("an error that has only just come outlives the step into a chat, and an older one does not", () => {
  vi.useFakeTimers({ toFake: ["Date"] });
  onTestFinished(() => void vi.useRealTimers());
  const app = createAppRuntime([{ handlers: { status: createStatusHandlers } }]);
  const errorText = () => app.slice(statusLine).get().errorText;
  app.do.status.showFailedAction(new Error("refused"), "Не удалось сохранить название");
  app.do.status.clearReadError();
  expect(errorText()).toContain("Не удалось сохранить название");
  vi.setSystemTime(Date.now() + 2000);
  app.do.status.clearReadError();
  expect(errorText()).toBe("");
});
