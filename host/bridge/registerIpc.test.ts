/*
 * Launches the host with a fake shell and calls it through the bridge objects of its windows, so
 * each request passes the host's own checks. The tests cover who may ask for the account and the
 * servers, what is left after signing out, and which values may reach the system. Refusals take
 * different forms, a returned value or a rejected promise, and the tests fix the form for each
 * request.
 */
import { expect, test } from "vitest";
import type { DesktopBridge } from "../../shared/desktop/bridge.ts";
import { clipboard, dialog, safeStorage, shell } from "../testing/fakeShell.ts";
import { bridgeOf, CALL, launchShown, launchSignedIn, newestWindow, SESSION } from "../testing/launchHost.ts";

/**
 * Carries the session's real token, so a refusal must come from who is asking and not from a wrong
 * token.
 */
const SAVE = { id: crypto.randomUUID(), token: SESSION.accessToken, filename: "a.docx", bytes: new Uint8Array(1) };

async function expectNoAccount(bridge: DesktopBridge) {
  expect(bridge.readSession()).toEqual({ error: "Untrusted session request" });
  expect(bridge.writeSession(null)).toEqual({ error: "Untrusted session request" });
  expect(await bridge.setAuthToken("")).toEqual({ ok: false });
  expect(await bridge.saveOfficeOriginal(SAVE)).toBe("cancelled");
  // The word "cancelled" alone would not tell whether a dialog had been opened first.
  expect(dialog.showSaveDialog).not.toHaveBeenCalled();
}

test("the account and the choice of server belong to the top frame of the main window's own page", async () => {
  const { main, bridge } = await launchSignedIn();
  async function expectRefused(stranger: DesktopBridge) {
    await expectNoAccount(stranger);
    for (const request of [stranger.getServers(), stranger.probeServer("a.example"), stranger.selectServer(null)]) {
      await expect(request).rejects.toThrow("Untrusted server request");
    }
    await expect(stranger.room.request("capabilities")).rejects.toThrow("untrusted_room_request");
  }

  // Three strangers follow: another window of the host, a frame that merely has the same address
  // as the main page, and no frame at all.
  await bridge.setMiniWindowVisible({ visible: true });
  await expectRefused(bridgeOf(newestWindow()));
  await expectRefused(bridgeOf(main, { url: main.webContents.getURL() }));
  await expectRefused(bridgeOf(main, null));
  // Each stranger also tried writeSession(null), so this shows that the refused writes left the
  // stored session alone.
  expect(bridge.readSession()).toEqual({ value: SESSION });

  // The same bridge loses its rights once the window shows another page, so they have to be
  // checked for each request and not granted once.
  await main.loadURL("https://other.example/");
  await expectRefused(bridge);
  expect(await bridge.pastePlainText()).toBe(false);
  // Being on the loopback address is not enough either.
  await main.loadURL("http://127.0.0.1:9000/asset");
  expect(await bridge.setAuthToken("")).toEqual({ ok: false });
});

test("a meeting-room computer holds no account, yet may be in a call, and logs nothing of its pages", async () => {
  const { main, bridge, log } = await launchShown({ files: { "room-mode.json": '{"active":true}' } });
  expect(bridge.room.active).toBe(true);
  await expectNoAccount(bridge);
  // A call is accepted here without an account, whereas after signing out on an ordinary computer
  // the same update is refused.
  expect(await bridge.updateTrayState({ callPresence: CALL })).toEqual({ ok: true });
  main.webContents.emit("console-message", { level: "error", message: "camera password" });
  expect(log.lines.join()).not.toContain("password");
});

test("a failing store answers the blocked page instead of throwing", async () => {
  const { bridge } = await launchSignedIn();
  // The store fails only after the sign-in. The page waits synchronously for this reply, so the
  // failure has to come back as a value with a message for the user.
  safeStorage.isEncryptionAvailable.mockReturnValue(false);
  expect(bridge.readSession()).toEqual({ error: "Разблокируйте системное хранилище паролей." });
});

test("signing out leaves nothing of the user in any window", async () => {
  const { main, bridge } = await launchSignedIn();
  await bridge.updateTrayState({ callPresence: CALL });
  await bridge.openVideoPlayer({ url: "https://chat.example/v.mp4" });
  // Empties the record of sent events, so that the next look shows only what signing out caused.
  main.webContents.take();

  // A token of blanks counts as no token, and so signs the user out.
  await bridge.setAuthToken(" ");
  expect(main.webContents.take("call-presence")).toEqual([{ callPresence: null }]);
  expect(newestWindow().isDestroyed()).toBe(true);
  expect((await bridge.getVideoPlayerPayload()).url).toBe("");
  expect(await bridge.openVideoPlayer({ url: "https://chat.example/v.mp4" })).toEqual({ ok: false });
  // Without an account a call can't be announced, but the update below, which only clears the
  // state, still goes through.
  expect(await bridge.updateTrayState({ callPresence: CALL })).toEqual({ ok: false });
  expect(await bridge.updateTrayState({ unreadCount: 0, callPresence: null })).toEqual({ ok: true });
});

test("only web, mail and phone addresses reach the system, and only images the clipboard", async () => {
  const { bridge } = await launchShown();
  // Only the first two get through, the first without the spaces around it. An address without a
  // scheme is dropped and not completed.
  for (const target of [
    " https://a.example/x ",
    "mailto:a@a.example",
    "file:///bin/sh",
    "smb://a/b",
    "a.example",
    "",
  ]) {
    await bridge.openExternal(target);
  }
  expect(shell.openExternal.mock.calls).toEqual([["https://a.example/x"], ["mailto:a@a.example"]]);
  // Four zero bytes are no image, so the clipboard isn't touched.
  expect(await bridge.copyImage({ bytes: new Uint8Array(4) })).toEqual({ ok: false });
  expect(clipboard.write).not.toHaveBeenCalled();
});

test("without a room device or remote control their channels say so", async () => {
  const { bridge, fetch } = await launchShown();
  // Queued after the launch and used up in order: the 404 means that there is no room device,
  // while the network error makes the second request fail.
  fetch.mockResolvedValueOnce(new Response(null, { status: 404 })).mockRejectedValueOnce(new Error("offline"));
  expect(await bridge.room.request("capabilities")).toEqual({ enabled: false });
  await expect(bridge.room.request("capabilities")).rejects.toThrow("room_unavailable");
  // No room-mode file was given at this launch, so a request for the state is turned down,
  // although asking for the capabilities was allowed.
  await expect(bridge.room.request("state")).rejects.toThrow("room_mode_disabled");
  expect(await bridge.remoteControlContext(null)).toEqual({ supported: false });
});
