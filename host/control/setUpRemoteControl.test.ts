import { expect, test } from "vitest";
import { app, globalShortcut, powerMonitor, screen } from "../testing/fakeShell.ts";
import { launchSignedIn } from "../testing/launchHost.ts";

type Launched = Awaited<ReturnType<typeof launchSignedIn>>;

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
  globalShortcut.unregister.mockClear();
  await happen(launched);
  expect(globalShortcut.unregister.mock.calls.length > 0).toBe(ends);
});

function navigate({ webContents }: Launched["main"], isSameDocument: boolean): void {
  webContents.emit("did-start-navigation", { isMainFrame: true, isSameDocument });
}
