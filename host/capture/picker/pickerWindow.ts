import { BrowserWindow, type DesktopCapturerSource, ipcMain } from "electron";
import { randomBytes } from "node:crypto";
import { join } from "node:path";
import { HOST_PROGRAM_FILES } from "../../../shared/desktop/hostFiles.ts";
import { asRecord } from "../../../shared/untrusted.ts";
import type { HostState } from "../../hostState.ts";
import { ISOLATED_PAGE } from "../../windows/webPreferences.ts";
import { whenPresentable } from "../../windows/whenPresentable.ts";
import { isAlive, isOutOfSight } from "../../windows/windowState.ts";
import { mapDesktopCaptureSource } from "../captureSources.ts";
import { createScreenSourcePickerHtml, PICKER_BACKGROUND } from "./pickerPage.ts";

const LOAD_TIMEOUT_MS = 15_000;

/** Lets the user choose a screen or window. Null when they cancel, or the picker cannot be shown. */
export async function selectDesktopScreenSource(
  host: HostState,
  sources: DesktopCapturerSource[],
): Promise<DesktopCapturerSource | null> {
  await host.remoteControlHost?.stop("permission_prompt");
  if (sources.length === 0) return null;

  const channel = `velmo-desktop:screen-source-selected:${Date.now()}:${randomBytes(12).toString("hex")}`;
  const window = createPickerWindow(host);
  host.screenPickers.add(window);
  const id = await awaitChoice(host, window, channel, sources);
  host.screenPickers.delete(window);
  ipcMain.removeAllListeners(channel);
  if (isAlive(window)) window.close();
  return sources.find((source) => source.id === id) ?? null;
}

/** Nobody waits for the choice any more, and an open picker keeps the main window from being used. */
export function closeScreenPickers(host: HostState): void {
  for (const window of host.screenPickers) if (isAlive(window)) window.close();
}

function createPickerWindow(host: HostState): BrowserWindow {
  const window = new BrowserWindow({
    width: 920,
    height: 680,
    minWidth: 680,
    minHeight: 460,
    show: false,
    // A share can start from the tray or the compact window, and the child of a hidden window would be hidden with it.
    ...(isAlive(host.mainWindow) && !isOutOfSight(host.mainWindow) && { parent: host.mainWindow, modal: true }),
    title: "Выберите экран или окно",
    backgroundColor: PICKER_BACKGROUND,
    autoHideMenuBar: true,
    webPreferences: {
      ...ISOLATED_PAGE,
      preload: join(host.appDir, HOST_PROGRAM_FILES.pickerPreload),
      spellcheck: false,
    },
  });
  window.webContents.on("will-navigate", (event) => event.preventDefault());
  return window;
}

function awaitChoice(host: HostState, window: BrowserWindow, channel: string, sources: DesktopCapturerSource[]) {
  const { promise, resolve } = Promise.withResolvers<unknown>();
  const page = window.webContents;
  const loadTimer = setTimeout(() => giveUp("load_timeout"), LOAD_TIMEOUT_MS);
  let settled = false;

  function settle(id: unknown): void {
    settled = true;
    clearTimeout(loadTimer);
    resolve(id);
  }

  function giveUp(reason: "renderer_exited" | "load_timeout" | "load_failed"): void {
    if (settled) return;
    host.log.warn("[desktop-capture] picker unavailable", { reason, sourceCount: sources.length });
    settle(null);
  }

  ipcMain.on(channel, ({ sender, senderFrame }, choice) => {
    if (sender === page && senderFrame === page.mainFrame) settle(asRecord(choice).id);
  });
  window.on("closed", () => settle(null));
  whenPresentable(window, () => {
    if (settled) return;
    window.show();
    window.focus();
  });
  page.on("render-process-gone", () => giveUp("renderer_exited"));
  page.on("did-finish-load", () => {
    if (settled) return;
    clearTimeout(loadTimer);
    page.send(channel, sources.map(mapDesktopCaptureSource));
    host.log.info("[desktop-capture] picker loaded", { sourceCount: sources.length });
  });
  window
    .loadURL(`data:text/html;charset=utf-8,${encodeURIComponent(createScreenSourcePickerHtml(channel))}`)
    .catch(() => giveUp("load_failed"));
  return promise;
}
