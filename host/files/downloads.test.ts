import { EventEmitter } from "node:events";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { Notification, session, shell } from "../testing/fakeShell.ts";
import { launchShown } from "../testing/launchHost.ts";

test("files of one name go side by side into the downloads, and the last one's notification leads there, beside that of a failure", async () => {
  const { folder } = await launchShown({ files: { "Фото.jpg": "вчерашнее" } });
  const items = [1, 2, 3].map(() => {
    const item = Object.assign(new EventEmitter(), { getFilename: () => "Фото.jpg", setSavePath: vi.fn() });
    session.defaultSession.emit("will-download", {}, item);
    return item;
  });
  const paths = [1, 2, 3].map((copy) => join(folder, `Фото (${copy}).jpg`));
  expect(items.map(({ setSavePath }) => setSavePath.mock.lastCall?.[0])).toEqual(paths);

  for (const [index, item] of items.entries()) item.emit("done", {}, index === 0 ? "interrupted" : "completed");
  expect(Notification.shown.map(({ options: { title, body } }) => [title, body])).toEqual([
    ["Не удалось сохранить файл", "Фото (1).jpg"],
    ["Файл сохранён", "Фото (3).jpg"],
  ]);
  Notification.shown[1]?.emit("click");
  expect(shell.showItemInFolder).toHaveBeenCalledWith(paths[2]);
});
