import { app, Notification, type Session, shell } from "electron";
import { existsSync } from "node:fs";
import { join, parse } from "node:path";
import type { HostState } from "../hostState.ts";
import { showInPlace } from "../notifications/notifications.ts";

/** As a browser does. The shell alone would ask for each file of a message, in a dialog titled with its address. */
export function saveIntoDownloads(host: HostState, pageSession: Session): void {
  const unfinished = new Set<string>();

  pageSession.on("will-download", (_event, item) => {
    // The shell makes the name safe and marks the file as downloaded, but it would replace an older one.
    const { name, ext } = parse(item.getFilename());
    const folder = app.getPath("downloads");
    let path = join(folder, name + ext);
    for (let copy = 1; unfinished.has(path) || existsSync(path); copy += 1)
      path = join(folder, `${name} (${copy})${ext}`);
    unfinished.add(path);
    item.setSavePath(path);
    item.once("done", (_done, state) => {
      unfinished.delete(path);
      tellOf(host, path, state === "completed" ? "Файл сохранён" : "Не удалось сохранить файл");
    });
  });
}

/** Only of the last file, since a message may hold ten. One that failed is told apart from those that are saved. */
function tellOf(host: HostState, path: string, title: string): void {
  const notification = new Notification({ title, body: parse(path).base, silent: true });
  notification.on("click", () => shell.showItemInFolder(path));
  showInPlace(host, notification, title);
}
