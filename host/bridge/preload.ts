// Runs sandboxed in every client window before the page does, in a script world that the page cannot reach.
import { contextBridge, ipcRenderer } from "electron";
import { createDesktopBridge } from "./desktopBridge.ts";
import { watchPasteGestures } from "./pasteGestures.ts";

contextBridge.exposeInMainWorld(
  "velmoDesktop",
  createDesktopBridge(ipcRenderer, process.argv, watchPasteGestures(window)),
);
