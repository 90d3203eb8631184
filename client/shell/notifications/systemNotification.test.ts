import { afterEach, expect, test, vi } from "vitest";
import { createAppRuntime } from "../../runtime/runtime.ts";
import { endLogin } from "../../session/login.ts";
import { showSystemNotification } from "./systemNotification.ts";

afterEach(() => vi.unstubAllGlobals());

test("a browser's notification goes with the login that it was shown to", () => {
  const close = vi.fn();
  const Notification = vi.fn(function () {
    return { close };
  });
  vi.stubGlobal("Notification", Object.assign(Notification, { permission: "granted" }));
  const app = createAppRuntime([]);
  const text = { title: "Марина", body: "Зарплаты во вложении", tag: "message:1" };
  showSystemNotification(app, { ...text, url: "", action: {}, onClick: () => {} });
  expect(close).not.toHaveBeenCalled();
  endLogin(app);
  expect(close).toHaveBeenCalledOnce();
});
