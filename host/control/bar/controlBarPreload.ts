// The bar's page can do nothing by itself, and this is all that it can ask for.
import { ipcRenderer } from "electron";
import { BAR_STOP_CHANNEL } from "./controlBarPage.ts";

window.addEventListener("DOMContentLoaded", () => {
  document.querySelector("button")?.addEventListener("click", () => ipcRenderer.send(BAR_STOP_CHANNEL));
});
