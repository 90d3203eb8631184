/*
 * Checks, on a fake Electron shell, which events of the system, the page and the account end
 * control, and how the consent question and the bar behave. The first table launches a signed-in
 * host and takes a call to unregister the shortcut as the sign that control was ended. The other
 * tests create the control interface alone and drive it directly.
 */
import { expect, test, vi } from "vitest";
import type { RemoteControlSession } from "../../shared/remoteControl/session.ts";
import { app, dialog, globalShortcut, powerMonitor, screen } from "../testing/fakeShell.ts";
import { launchSignedIn, newestWindow } from "../testing/launchHost.ts";
import { createTestHost } from "../testing/testHost.ts";
import { createControlUi } from "./controlUi.ts";

type Launched = Awaited<ReturnType<typeof launchSignedIn>>;

/**
 * Only the middle part varies: sub tells whose token it is, and exp sets a renewed token apart
 * from the former one of the same person.
 */
const tokenOf = (sub: string, exp: number) =>
  `e30.${Buffer.from(JSON.stringify({ sub, session_id: "one", exp })).toString("base64url")}.signature`;

/** Whatever ends control also gives the shortcut back. */
test.each<[string, (launched: Launched) => unknown, ends: boolean]>([
  ["sleep", () => powerMonitor.emit("suspend"), true],
  ["a locked screen", () => powerMonitor.emit("lock-screen"), true],
  ["a display that goes", () => screen.emit("display-removed"), true],
  ["a reload", ({ main }) => navigate(main, false), true],
  ["a step within the page", ({ main }) => navigate(main, true), false],
  [
    "a crash of the page",
    ({ main }) => app.emit("render-process-gone", {}, main.webContents, { reason: "crashed" }),
    true,
  ],
  ["the end of sharing", ({ bridge }) => bridge.clearScreenShareRecoverySource(), true],
  ["a renewed token", ({ bridge }) => bridge.setAuthToken(tokenOf("anna", 2)), false],
  ["another person's token", ({ bridge }) => bridge.setAuthToken(tokenOf("boris", 2)), true],
])("%s: control ends is $2", async (_, happen, ends) => {
  const launched = await launchSignedIn({ platform: "darwin" });
  await launched.bridge.setAuthToken(tokenOf("anna", 1));
  // Launching and signing in may already have unregistered the shortcut, so only calls from here
  // on count.
  globalShortcut.unregister.mockClear();
  await happen(launched);
  expect(globalShortcut.unregister.mock.calls.length > 0).toBe(ends);
});

// A run of line breaks and direction marks shrinks to one space, 5000 characters to 80, and a name
// with nothing visible gives way to the general wording.
test.each([
  ["Анна\n\n\u202eКузнецова ", "Анна Кузнецова"],
  ["x".repeat(5000), "x".repeat(80)],
  ["\u200b", "Участник звонка"],
])("the question for consent stays legible, whatever a colleague calls themselves", async (controller_name, shown) => {
  await createControlUi(createTestHost({}), "").confirm(
    { controller_name } as RemoteControlSession,
    AbortSignal.abort(),
  );
  const message = `${shown} просит разрешения управлять компьютером`;
  expect(dialog.showMessageBox).toHaveBeenLastCalledWith(expect.objectContaining({ message }));
});

test("control ends with the bar, however that goes, unless the host takes it away", () => {
  const stop = vi.fn();
  const ui = createControlUi(createTestHost({}), "");
  ui.indicator({ controller_name: "Анна" } as RemoteControlSession, stop);
  ui.indicator(null);
  expect(stop).not.toHaveBeenCalled();
  // Each round opens a new bar and loses it in another way, and each must call stop once, hence
  // two calls in the end.
  for (const end of ["close", "crash"] as const) {
    ui.indicator({ controller_name: "Анна" } as RemoteControlSession, stop);
    newestWindow()[end]();
  }
  expect(stop).toHaveBeenCalledTimes(2);
});

function navigate({ webContents }: Launched["main"], isSameDocument: boolean): void {
  webContents.emit("did-start-navigation", { isMainFrame: true, isSameDocument });
}
