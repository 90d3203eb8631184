import { expect, test, vi } from "vitest";
import { Notification } from "../testing/fakeShell.ts";
import { launchShown, launchSignedIn } from "../testing/launchHost.ts";

const shown = () => Notification.shown.map(({ options }) => options.body);

test("a tag is shown once in five minutes, unless the client closed it; a dismissal does not count", async () => {
  const { bridge } = await launchShown();
  const ring = (body: string) => bridge.showNotification({ tag: " call:7 ", body });
  await ring("first");
  Notification.shown[0]?.close();
  expect(await ring("repeat")).toEqual({ delivered: false, deduplicated: true });

  expect(await bridge.closeNotification("call:7")).toEqual({ closed: false });
  await ring("again");
  vi.advanceTimersByTime(300_000);
  await ring("later");
  for (const body of ["a", "b"]) await bridge.showNotification({ tag: " ", body });
  expect(shown()).toEqual(["later", "a", "b"]);

  expect(await bridge.closeNotification("call:7")).toEqual({ closed: true });
  expect(await bridge.closeNotification("")).toEqual({ closed: false });
  expect(shown()).toEqual(["a", "b"]);
});

test("a click brings the window out and hands back action and link; the log learns no name", async () => {
  const { main, bridge, log } = await launchShown();
  main.close();
  await bridge.showNotification({
    title: "Анна",
    body: "Привет",
    action: { conversationId: "1" },
    url: "velmo://chat/1",
  });
  for (const event of ["show", "click"]) Notification.shown[0]?.emit(event);
  expect(main.visible).toBe(true);
  expect(main.webContents.received.slice(-2)).toEqual([
    { channel: "notification-action", payload: { conversationId: "1" } },
    { channel: "deep-link", payload: { url: "velmo://chat/1" } },
  ]);
  expect(log.lines.join()).not.toMatch(/Анна|Привет/);
});

test("what has moved to the notification centre can still be withdrawn, and a sign-out withdraws it all", async () => {
  const { bridge } = await launchSignedIn({ platform: "win32" });
  for (const tag of ["call:7", "message:1", ""]) await bridge.showNotification({ tag, body: tag });
  for (const notification of Notification.shown) notification.emit("close", { reason: "timedOut" });
  await bridge.closeNotification("call:7");
  expect(shown()).toEqual(["message:1", ""]);

  await bridge.setAuthToken("");
  expect(shown()).toEqual([]);
  expect(await bridge.showNotification({ tag: "message:1" })).toEqual({ delivered: true });
});
