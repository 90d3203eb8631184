import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { expect } from "vitest";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { field, openChat } from "../harness/chatPage.ts";
import { test } from "../harness/desktop.ts";
import { named } from "./attachingPage.ts";

test("a file copied in the file manager is pasted and sent", async ({ server, openDesktop }) => {
  const { app, main } = await openDesktop(PEOPLE.pavel);
  const file = join(app.profileDir, "отчёт.txt");
  writeFileSync(file, "итоги");
  await app.controls.writeClipboard("text/uri-list", pathToFileURL(file).href);
  await openChat(main.page, CHATS.pavelMarina.title);
  await field(main.page).press("ControlOrMeta+v");
  await named(main.page, "Убрать отчёт.txt").waitFor();
  // Otherwise the event of the new message comes before the answer, and ends the upload.
  server.sockets.refuse();
  server.sockets.cut();
  const held = server.faults.hold("POST /v1/conversations/:id/messages");
  await field(main.page).press("Enter");
  await held.next();
  // The host has the whole file long before the server does, so nobody knows how much has arrived.
  const progress = main.page.getByRole("progressbar", { name: "Загрузка файлов" });
  expect(await progress.getAttribute("aria-valuenow")).toBeNull();
  held.remove();
  server.sockets.accept();
  await expect
    .poll(() => server.messages(CHATS.pavelMarina.id).at(-1)?.attachments)
    .toMatchObject([{ name: "отчёт.txt", size: 10 }]);
});
