import { statSync } from "node:fs";
import { expect } from "vitest";
import { uploader } from "../../platform/messenger/resources/attachments/testUploads.ts";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { openChat } from "../harness/chatPage.ts";
import { test } from "../harness/desktop.ts";
import { button, showChat } from "../harness/screen.ts";

const CHAT = CHATS.pavelMarina;
const notes = () => new File(["Тираж готов"], "Заметки.md");

test("a token that is refused before its time costs no file, link or download", async ({ openPerson, server }) => {
  await uploader(server, PEOPLE.marina.id, CHAT.id)([notes()]);
  const { page, context } = await openPerson(PEOPLE.pavel);
  await openChat(page, CHAT.title);
  await button(page, /Заметки\.md/).waitFor();

  server.expireTokens(PEOPLE.pavel.id);
  await button(page, /Заметки\.md/).click();
  await page.getByText("Тираж готов").waitFor();

  server.expireTokens(PEOPLE.pavel.id);
  const [apart] = await Promise.all([context.waitForEvent("page"), page.getByLabel("Открыть отдельно").click()]);
  await apart.getByText("Тираж готов").waitFor();
  // People send on what stands in the address bar.
  expect(apart.url()).toMatch(/^blob:/);

  server.expireTokens(PEOPLE.pavel.id);
  const [saved] = await Promise.all([
    page.waitForEvent("download"),
    page.getByRole("dialog").getByLabel("Скачать").click(),
  ]);
  expect(statSync(await saved.path()).size).toBe(notes().size);
});

test("on the desktop a file opens after such a refusal, and closes when its message is deleted", async ({
  openDesktop,
  server,
}) => {
  const { id } = await uploader(server, PEOPLE.marina.id, CHAT.id)([notes()]);
  const { page } = (await openDesktop(PEOPLE.pavel)).main;
  await showChat(page, CHAT.title);
  await button(page, /Заметки\.md/).waitFor();

  server.expireTokens(PEOPLE.pavel.id);
  await button(page, /Заметки\.md/).click();
  await page.getByText("Тираж готов").waitFor();

  await server.request(PEOPLE.marina.id, `DELETE /v1/conversations/${CHAT.id}/messages/${id}?scope=all`);
  await page.getByText("Сообщение с этим вложением удалено.").waitFor();
  expect(await page.getByRole("dialog").count()).toBe(0);
});
