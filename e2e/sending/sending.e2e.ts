import type { Page } from "playwright";
import { expect } from "vitest";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { bubbles, chatRow, field, fieldText, openChat, resendButton, write } from "../harness/chatPage.ts";
import { test } from "../harness/fixtures.ts";
import { chooseFor, picker } from "./actions.ts";

const SEND = "POST /v1/conversations/:id/messages";
const EDIT = "PATCH /v1/conversations/:id/messages/:message";
const DIRECT = CHATS.pavelMarina;

async function attach(page: Page, name: string, content: string) {
  const choosing = page.waitForEvent("filechooser");
  await page.getByRole("button", { name: "Вложения", exact: true }).click();
  await page.getByRole("menuitem", { name: "Файл", exact: true }).click();
  await (await choosing).setFiles({ name, mimeType: "application/octet-stream", buffer: Buffer.from(content) });
  await page.locator(".composer").getByText(name).waitFor();
  await page.locator(".composerRichInput").click();
}

test("a file outlives reloads as a draft and as an unsent message, and arrives once", async ({
  server,
  openPerson,
}) => {
  const { page } = await openPerson(PEOPLE.pavel);
  await openChat(page, DIRECT.title);
  await attach(page, "смета.bin", "итого");
  await openChat(page, CHATS.launch.title);
  await chatRow(page, DIRECT.title).getByText("Черновик: Файл").waitFor();
  await page.reload();
  await openChat(page, DIRECT.title);
  await page.locator(".composer").getByText("смета.bin").waitFor();

  // The page dies with the upload on its way.
  const loss = server.faults.drop(SEND);
  const upload = server.faults.hold(SEND);
  await write(page, "Вот смета");
  await upload.next();
  await page.reload();
  loss.remove();
  upload.remove();
  await openChat(page, DIRECT.title);
  await fieldText(page).toBe("");

  server.sockets.refuse();
  server.sockets.cut();
  server.faults.hold("GET /v1/conversations/:id/messages");
  const answers = server.faults.hold(SEND);
  await resendButton(page).click();
  await bubbles(page, "Вот смета").getByText("100%").waitFor();
  answers.remove();
  await page.locator("[data-message-id^=local-]").waitFor({ state: "detached" });
  expect(server.messages(DIRECT.id).filter(({ body }) => body === "Вот смета")).toMatchObject([
    { attachments: [{ name: "смета.bin", size: Buffer.byteLength("итого") }] },
  ]);
});

test("a failed message shows in another tab and in its list, and leaves both when it is deleted", async ({
  server,
  openPerson,
}) => {
  const { page, context } = await openPerson(PEOPLE.pavel);
  await openChat(page, DIRECT.title);
  const other = await context.newPage();
  await other.goto("/");
  await openChat(other, DIRECT.title);
  server.faults.drop(SEND);
  await write(page, "Важные слова");
  await resendButton(other).waitFor();
  await chatRow(other, DIRECT.title).getByText("Не отправлено: Важные слова").waitFor();
  server.post(PEOPLE.marina.id, DIRECT.id, "Ответ");
  await chatRow(other, DIRECT.title).getByText("Ответ").waitFor();
  const mark = chatRow(other, DIRECT.title).getByRole("img", { name: "Есть неотправленное" });
  await mark.waitFor();

  await write(page, "Ещё слова");
  await expect.poll(() => resendButton(other).allInnerTexts()).toEqual(Array(2).fill("Повторить"));
  await chooseFor(page, "Ещё слова", "Удалить у меня");
  await chooseFor(page, "Важные слова", "Удалить у меня");
  await mark.waitFor({ state: "detached" });
});

test("a suspicious file is forwarded with a note, after a question", async ({ server, openPerson }) => {
  const { page } = await openPerson(PEOPLE.pavel);
  await openChat(page, DIRECT.title);
  await attach(page, "счёт.exe", "MZ");
  await write(page, "Пришло почтой");
  await expect.poll(() => server.messages(DIRECT.id).at(-1)?.body).toBe("Пришло почтой");
  await page.locator("[data-message-id^=local-]").waitFor({ state: "detached" });

  await chooseFor(page, "Пришло почтой", "Переслать");
  await picker(page).locator("input:focus").waitFor();
  await page.keyboard.insertText("нет такого");
  await picker(page).getByText("Ничего не найдено").waitFor();
  await picker(page).getByRole("searchbox").fill(CHATS.launch.title);
  await page.keyboard.press("ArrowDown");
  await page.keyboard.press("Enter");
  await page.getByText("Пересылаем сообщение").waitFor();
  await page.locator(".composerRichInput:focus").waitFor();

  await write(page, "Не открывайте");
  await page.getByRole("alertdialog").getByRole("button", { name: "Переслать" }).click();
  await page.getByText("Пересылаем сообщение").waitFor({ state: "detached" });
  expect(server.messages(CHATS.launch.id).slice(-2)).toMatchObject([
    { body: "Не открывайте" },
    { forwardedFrom: { sender_id: PEOPLE.pavel.id }, attachments: [{ name: "счёт.exe" }] },
  ]);
  await page.locator(".composerRichInput:focus").waitFor();
});

test("Enter sends while a deletion is on its way, and a failed edit waits to be opened", async ({
  server,
  openPerson,
}) => {
  server.post(PEOPLE.pavel.id, DIRECT.id, "Лишнее");
  const { page } = await openPerson(PEOPLE.pavel);
  await openChat(page, DIRECT.title);
  const deletion = server.faults.hold("DELETE /v1/conversations/:id/messages/:message");
  await chooseFor(page, "Лишнее", "Удалить у всех");
  await deletion.next();
  await page.locator(".composerRichInput").click();
  await write(page, "Раз");
  await write(page, "Два");
  const lastBodies = () => server.messages(DIRECT.id).map(({ body }) => body);
  await expect.poll(() => lastBodies().slice(-2)).toEqual(["Раз", "Два"]);
  await page.locator("[data-message-id^=local-]").waitFor({ state: "detached" });

  server.faults.drop(EDIT, { times: 1 });
  const failure = server.faults.hold(EDIT, { times: 1 });
  await page.keyboard.press("ArrowUp");
  await fieldText(page).toBe("Два");
  await write(page, " с половиной");
  await page.keyboard.insertText("Три");
  failure.remove();
  await page.getByText("Исправление сообщения не сохранено").waitFor();
  await page.getByRole("button", { name: "Открыть", exact: true }).click();
  await fieldText(page).toBe("Два с половиной");
  await page.locator(".composerRichInput:focus").waitFor();
  await page.keyboard.press("Enter");
  await expect.poll(() => lastBodies().at(-1)).toBe("Два с половиной");
  await fieldText(page).toBe("Три");

  // The click that opens another chat takes the error with it.
  await field(page).fill("");
  server.faults.drop(EDIT);
  await page.keyboard.press("ArrowUp");
  await fieldText(page).toBe("Два с половиной");
  await write(page, " часа");
  await openChat(page, CHATS.launch.title);
  await chatRow(page, DIRECT.title).getByText("Черновик: Редактирование: Два с половиной часа").waitFor();
});
