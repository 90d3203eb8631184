// The picker has no script of its own and no bridge: this one draws the cards and sends the answer.
import { ipcRenderer } from "electron";
import type { ScreenSourceView } from "../../../shared/desktop/bridge.ts";
import { showSources } from "./pickerCards.ts";

window.addEventListener("DOMContentLoaded", () => {
  const channelJson = document.getElementById("channel")?.textContent;
  // The window's first, blank document, or an error page.
  if (!channelJson) return;
  const channel: string = JSON.parse(channelJson);
  const answer = (choice: { id: string } | null) => ipcRenderer.send(channel, choice);

  document.getElementById("cancel")?.addEventListener("click", () => answer(null));
  window.addEventListener("keydown", ({ key }) => {
    if (key === "Escape") answer(null);
  });
  ipcRenderer.once(channel, (_event, sources: ScreenSourceView[]) => showSources(sources, (id) => answer({ id })));
});
