import { EventEmitter } from "node:events";
import { screen } from "../windows/screen.ts";
import { nativeImage } from "./nativeImage.ts";

/** Speaks only when a test makes it. */
export const powerMonitor = new EventEmitter();

/** macOS asks its questions about Chromium, when a page first captures. */
export const systemPreferences = {
  getMediaAccessStatus: () => "granted",
  askForMediaAccess: async () => true,
};

/** One source for each display, without a preview. What is captured is Chromium's choice. */
export const desktopCapturer = {
  getSources: async () =>
    screen.getAllDisplays().map(({ id }) => ({
      id: `screen:${id}:0`,
      name: `Экран ${id}`,
      display_id: String(id),
      thumbnail: nativeImage.createEmpty(),
      appIcon: null,
    })),
};
