import { afterEach, expect, test, vi } from "vitest";
import { createAppRuntime } from "../../runtime/runtime.ts";
import { endLogin } from "../../session/login.ts";
import { showSystemNotification } from "./systemNotification.ts";

afterEach(() => vi.unstubAllGlobals());

test("a browser's notification goes with the login that it was shown to, unless it went before", () => {
  const close = vi.fn();
  const shown = { close, onclose() {} };
  const Notification = vi.fn(function () {
    return shown;
  });
  vi.stubGlobal("Notification", Object.assign(Notification, { permission: "granted" }));
  const app = createAppRuntime([]);
  const text = { title: "Марина", body: "Зарплаты во вложении", tag: "message:1" };
  const request = { ...text, url: "", action: {}, onClick: () => {} };
  showSystemNotification(app, request);
  expect(close).not.toHaveBeenCalled();
  endLogin(app);
  expect(close).toHaveBeenCalledOnce();

  showSystemNotification(app, request);
  shown.onclose();
  endLogin(app);
  expect(close).toHaveBeenCalledOnce();
});
