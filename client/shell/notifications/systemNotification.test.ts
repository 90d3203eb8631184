import { afterEach, expect, test, vi } from "vitest";
import { createAppRuntime } from "../../runtime/runtime.ts";
import { endLogin } from "../../session/login.ts";
import { showSystemNotification } from "./systemNotification.ts";

afterEach(() => vi.unstubAllGlobals());

const MESSAGE = { title: "Марина", body: "Зарплаты во вложении", tag: "message:1", url: "", action: {}, onClick() {} };

test.each([
  ["a message has the page's own tone", true, {}, true],
  ["a message has the system's sound until the page may play its own", false, {}, false],
  ["a mention in comments never sounds", false, { silent: true }, true],
  ["a meeting that begins always sounds", true, { urgency: "critical" }, false],
] as const)("in a browser, %s", (_, hasBeenActive, sound, silent) => {
  const Notification = vi.fn(function () {
    return {};
  });
  vi.stubGlobal("Notification", Object.assign(Notification, { permission: "granted" }));
  vi.stubGlobal("navigator", { userActivation: { hasBeenActive } });
  showSystemNotification(createAppRuntime([]), { ...MESSAGE, ...sound });
  expect(Notification).toHaveBeenCalledWith(MESSAGE.title, expect.objectContaining({ silent }));
});

test("a browser's notification goes with the login that it was shown to, unless it went before", () => {
  const close = vi.fn();
  const shown = { close, onclose() {} };
  const Notification = vi.fn(function () {
    return shown;
  });
  vi.stubGlobal("Notification", Object.assign(Notification, { permission: "granted" }));
  const app = createAppRuntime([]);
  showSystemNotification(app, MESSAGE);
  expect(close).not.toHaveBeenCalled();
  endLogin(app);
  expect(close).toHaveBeenCalledOnce();

  showSystemNotification(app, MESSAGE);
  shown.onclose();
  endLogin(app);
  expect(close).toHaveBeenCalledOnce();
});
