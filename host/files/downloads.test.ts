import { EventEmitter } from "node:events";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { Notification, session, shell } from "../testing/fakeShell.ts";
import { launchShown } from "../testing/launchHost.ts";

test("files of one name go side by side into the downloads, and the last one's notification leads there", async () => {
  const { folder } = await launchShown({ files: { "Фото.jpg": "вчерашнее" } });
  const items = [1, 2].map(() => {
    const item = Object.assign(new EventEmitter(), { getFilename: () => "Фото.jpg", setSavePath: vi.fn() });
    session.defaultSession.emit("will-download", {}, item);
    return item;
  });
  const paths = [join(folder, "Фото (1).jpg"), join(folder, "Фото (2).jpg")];
  expect(items.map(({ setSavePath }) => setSavePath.mock.lastCall?.[0])).toEqual(paths);

  for (const item of items) item.emit("done", {}, "completed");
  expect(Notification.shown.map(({ options }) => options.body)).toEqual(["Фото (2).jpg"]);
  Notification.shown[0]?.emit("click");
  expect(shell.showItemInFolder).toHaveBeenCalledWith(paths[1]);
});
