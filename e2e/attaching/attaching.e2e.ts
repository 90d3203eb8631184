import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page, Request } from "playwright";
import { expect } from "vitest";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { BANK_SPACE_ID } from "../../platform/messenger/sample/groupScripts.ts";
import type { MessengerServer } from "../../platform/messenger/server.ts";
import { chatRow, field, fieldText, openChat, resendButton, write } from "../harness/chatPage.ts";
import { test } from "../harness/fixtures.ts";
import { dragged, dragOverPhoto, named, photo, pick, plugMicrophone, textFile } from "./attachingPage.ts";

const DIRECT = CHATS.pavelMarina;
const HEIC = new URL("../../platform/messenger/resources/attachments/samples/winter.heic", import.meta.url);

const lastMessage = (server: MessengerServer) => expect.poll(() => server.messages(DIRECT.id).at(-1));
const isListening = (page: Page) =>
  expect.poll(() => page.evaluate(() => microphoneTracks.at(-1)?.readyState === "live"));

test("an edited album survives a reload and is sent; later one of its pictures is replaced", async ({
  server,
  openPerson,
}) => {
  const { page } = await openPerson(PEOPLE.pavel);
  await openChat(page, DIRECT.title);
  await page.keyboard.type("Кадры");
  const heic = { name: "Зима.HEIC", mimeType: "", buffer: readFileSync(HEIC) };
  await pick(page, "Изображение", [photo("Рассвет.jpeg"), heic]);
  // At once, while the editor is still on its way.
  await page.keyboard.type(" для слайда");
  await named(page, "Обрезать").click();
  await named(page, "1:1").click();
  await named(page, "Применить").click();
  await named(page, "Рисовать").click();
  await dragOverPhoto(page, [0.2, 0.2], [0.8, 0.8]);
  await named(page, "Применить").click();
  await page.getByRole("button", { name: "Рисовать", disabled: false }).waitFor();
  await page.keyboard.press("Escape");
  await page.locator(".composerBar .composerRichInput:focus").waitFor();
  await fieldText(page).toBe("Кадры для слайда");

  await openChat(page, CHATS.launch.title);
  await expect.poll(() => page.getByRole("region", { name: "Черновик вложений" }).count()).toBe(0);
  await page.reload();
  await openChat(page, DIRECT.title);
  await named(page, "Просмотреть и изменить фото").click();
  await named(page, "Отменить правку").click();
  await page.getByRole("button", { name: "Повторить правку", disabled: false }).waitFor();
  // A busy machine needs long to read the second one again.
  await page.locator(".albumFrame img").nth(1).waitFor();
  await named(page, "Отправить · 2").click();
  // While the photos are still being made ready.
  await page.keyboard.insertText("Успеваем?");
  await page.locator("dialog").waitFor({ state: "detached" });
  const square = { name: "Рассвет.jpg", kind: "image", width: 800, height: 800 };
  await lastMessage(server).toMatchObject({ body: "Кадры для слайда", attachments: [square, { name: "Зима.jpg" }] });
  await fieldText(page).toBe("Успеваем?");
  await field(page).fill("");

  await page.locator("[data-message-id^=local-]").waitFor({ state: "detached" });
  await page.keyboard.press("ArrowUp");
  for (const preset of ["4:3", "16:9"]) {
    await named(page, "Изменить фото Рассвет.jpg").click();
    await named(page, "Обрезать").click();
    await named(page, preset).click();
    await named(page, "Применить").click();
    await named(page, "Готово").click();
    await page.locator("dialog").waitFor({ state: "detached" });
  }
  await expect.poll(() => page.locator(".trayEntry").first().getAttribute("title")).toBe("Рассвет.jpg");
  await named(page, "Сохранить изменения").click();
  await lastMessage(server).toMatchObject({ attachments: [{ ...square, height: 450 }, { name: "Зима.jpg" }] });
});

test("what is added and written while a photo is made ready is the next message", async ({ server, openPerson }) => {
  const { page } = await openPerson(PEOPLE.pavel);
  await openChat(page, DIRECT.title);
  await pick(page, "Изображение", [photo("Было.jpg")]);
  await page.getByRole("button", { name: "Обрезать", disabled: false }).waitFor();
  const second = await dragged(page, photo("Стало.jpg", 100));
  await page.evaluate(() => {
    const { postMessage } = Worker.prototype;
    Worker.prototype.postMessage = function (job: unknown) {
      addEventListener("encode", () => postMessage.call(this, job), { once: true });
    };
  });
  await write(page, "Было");
  await page.keyboard.insertText("Стало");
  await page.locator("dialog").dispatchEvent("drop", { dataTransfer: second });
  await named(page, "2. Стало.jpg").waitFor();
  await page.evaluate(() => dispatchEvent(new Event("encode")));
  await lastMessage(server).toMatchObject({ body: "Было", attachments: [{ name: "Было.jpg" }] });
  await fieldText(page).toBe("Стало");
  await named(page, "Отправить · 1").waitFor();
});

test("bad files are named, and the rest of the draft goes out; what is chosen as a file goes as it is", async ({
  server,
  openPerson,
}) => {
  const { page } = await openPerson(PEOPLE.pavel);
  await openChat(page, DIRECT.title);
  await page.keyboard.type("Документы");
  await pick(page, "Файл", [textFile("Пусто.txt", ""), textFile("Смета.txt"), textFile("Лишний.txt")]);
  await page.getByText("Файл «Пусто.txt» пуст.").waitFor();
  await page.locator(".composerRichInput:focus").waitFor();
  await named(page, "Убрать Лишний.txt").click();

  const dataTransfer = await dragged(page, textFile("Скан.jpg", "не картинка", "image/jpeg"));
  const history = page.getByRole("region", { name: "История сообщений" });
  await expect
    .poll(async () => {
      await history.dispatchEvent("dragover", { dataTransfer });
      return page.getByText("Перетащите файл сюда").isVisible();
    })
    .toBe(true);
  await history.dispatchEvent("drop", { dataTransfer });
  await named(page, "Закрыть и сохранить черновик").click();
  await page.locator(".composer").getByText("Не удалось открыть изображение.").waitFor();

  await field(page).press("Enter");
  await page.getByRole("radio", { name: "Оригинальные файлы" }).click();
  await page.getByText("Оригиналы без сжатия.").waitFor();
  await named(page, "Отправить · 2").click();
  await lastMessage(server).toMatchObject({
    body: "Документы",
    attachments: [{ name: "Смета.txt" }, { name: "Скан.jpg", kind: "file" }],
  });

  await pick(page, "Файл", [photo("Макет.jpg")]);
  await named(page, "Отправить · 1").click();
  await lastMessage(server).toMatchObject({ attachments: [{ name: "Макет.jpg", kind: "file" }] });

  const [scan, video] = [textFile("Скан.tif", "II*", "image/tiff"), textFile("IMG_0412.MOV", "кадры", "")];
  await pick(page, "Изображение", [scan, video]);
  await named(page, "Убрать Скан.tif").waitFor();
  await field(page).press("Enter");
  await lastMessage(server).toMatchObject({ attachments: [{ kind: "file" }, { type: "video/quicktime" }] });
});

test("a dropped folder is named; a file that has left the disk still goes, unless it was too large to copy", async ({
  server,
  openPerson,
  onTestFinished,
}) => {
  const folder = mkdtempSync(join(tmpdir(), "velmo-dropped-"));
  const removeFolder = () => rmSync(folder, { recursive: true, force: true });
  onTestFinished(removeFolder);
  const [small, large] = [join(folder, "Смета.txt"), join(folder, "Запись.bin")];
  writeFileSync(small, "100");
  writeFileSync(large, Buffer.alloc(40_000_000));
  const { page, context } = await openPerson(PEOPLE.pavel);
  await openChat(page, DIRECT.title);
  await page.keyboard.type("Смета и запись");
  const place = await field(page).boundingBox();
  const browser = await context.newCDPSession(page);
  const data = { items: [], files: [folder, small, large], dragOperationsMask: 1 };
  for (const type of ["dragEnter", "dragOver", "drop"] as const) {
    const [x, y] = [(place?.x ?? 0) + 30, (place?.y ?? 0) + 20];
    await browser.send("Input.dispatchDragEvent", { type, x, y, data });
  }
  await page.getByText("Если это папка, упакуйте её в архив.").waitFor();
  await page.keyboard.type(" встречи");
  await fieldText(page).toBe("Смета и запись встречи");

  removeFolder();
  await field(page).press("Enter");
  await page.getByText("Файл «Запись.bin» изменён или удалён.").waitFor();
  await named(page, "Убрать Запись.bin").click();
  // The next key is meant for the message, not for the next file.
  await page.locator(".composerRichInput:focus").waitFor();
  await page.keyboard.press("Enter");
  await lastMessage(server).toMatchObject({ attachments: [{ name: "Смета.txt", size: 3 }] });
});

test("an edit takes no files, and says so", async ({ server, openPerson }) => {
  server.post(PEOPLE.pavel.id, DIRECT.id, "Смета");
  const { page } = await openPerson(PEOPLE.pavel);
  await openChat(page, DIRECT.title);
  await page.keyboard.press("ArrowUp");
  const dataTransfer = await dragged(page, textFile("Смета.txt"));
  const refusal = page.getByText("Файл не добавлен: сначала сохраните или отмените правку.");
  await page.getByText("Редактирование сообщения").waitFor();
  await dataTransfer.evaluate((clipboardData) => {
    const paste = new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true });
    document.activeElement?.dispatchEvent(paste);
  });
  await refusal.waitFor();
  await named(page, "Закрыть уведомление").click();
  await page.getByRole("region", { name: "История сообщений" }).dispatchEvent("drop", { dataTransfer });
  await refusal.waitFor();
  await fieldText(page).toBe("Смета");
});

test("whoever may no longer post in a channel sees what waits there, and the recording that goes on", async ({
  server,
  openPerson,
}) => {
  const { pavel, marina } = PEOPLE;
  const group = { title: "Вести", space_id: BANK_SPACE_ID, member_ids: [pavel.id] };
  const { id } = await server.request<{ id: string }>(marina.id, "POST /v1/conversations/group", group);
  await server.request(marina.id, `POST /v1/conversations/${id}/channel/convert`);
  const appoint = (role: string) =>
    server.request(marina.id, `PATCH /v1/conversations/${id}/members/${pavel.id}`, { role });
  await appoint("admin");
  server.post(marina.id, id, "Открываемся");
  const { page } = await openPerson(pavel);
  await openChat(page, group.title);
  await page.keyboard.type("Полпоста");
  await appoint("member");
  const notice = page.getByText("Отправлять сюда сообщения сейчас нельзя. Ваш черновик сохранён.");
  await notice.waitFor();
  await page.locator(".composer").getByText("Полпоста").waitFor();

  await appoint("admin");
  await notice.waitFor({ state: "detached" });
  await field(page).fill("");
  await plugMicrophone(page);
  await named(page, "Записать голосовое").click();
  await isListening(page).toBe(true);
  await appoint("member");
  await notice.waitFor();
  await named(page, "Отмена").click();
  await isListening(page).toBe(false);
  await page.getByText("Подписчики читают канал без права публикации").waitFor();
});

test("the microphone opens only when it is meant to, and is freed when a recording is given up or its session ends", async ({
  server,
  openPerson,
}) => {
  const { page } = await openPerson(PEOPLE.pavel);
  await openChat(page, DIRECT.title);
  const before = server.messages(DIRECT.id).length;
  await page.evaluate(() => {
    navigator.mediaDevices.getUserMedia = () => Promise.reject(new DOMException("", "NotAllowedError"));
  });
  await named(page, "Записать голосовое").click();
  await page.getByText("Нет доступа к микрофону.").waitFor();
  await page.locator(".composerRichInput:focus").waitFor();

  await plugMicrophone(page);
  await page.keyboard.insertText("Привет");
  // The microphone comes into the place of the button, and is not meant.
  await named(page, "Отправить").dblclick();
  await page.keyboard.insertText("Ещё");
  await fieldText(page).toBe("Ещё");
  await field(page).fill("");

  await named(page, "Записать голосовое").click();
  await page.getByRole("timer").filter({ hasNotText: "0:00" }).waitFor();
  await named(page, "Отмена").click();
  await isListening(page).toBe(false);
  await page.locator(".composerRichInput:focus").waitFor();
  await named(page, "Записать голосовое").click();
  await isListening(page).toBe(true);
  server.revokeSessions(PEOPLE.pavel.id);
  await isListening(page).toBe(false);
  expect(server.messages(DIRECT.id)).toHaveLength(before + 1);
});

test("a recording goes on under whatever covers its chat, and ends with a look into another", async ({
  server,
  openPerson,
}) => {
  const { page } = await openPerson(PEOPLE.pavel);
  await openChat(page, DIRECT.title);
  await plugMicrophone(page);
  await named(page, "Записать голосовое").click();
  const dock = page.getByRole("region", { name: "Запись голосового" });
  for (const cover of [
    () => named(page, "Открыть профиль").click(),
    () => page.setViewportSize({ width: 390, height: 780 }),
    () => page.setViewportSize({ width: 1280, height: 800 }),
  ]) {
    await cover();
    await dock.waitFor();
  }
  await chatRow(page, DIRECT.title).click();
  await dock.waitFor({ state: "detached" });
  await chatRow(page, DIRECT.title).click();
  await isListening(page).toBe(true);
  await page.getByRole("timer").filter({ hasNotText: "0:00" }).waitFor();
  await page.keyboard.press("Enter");
  await lastMessage(server).toMatchObject({ attachments: [{ type: "audio/wav" }] });

  await named(page, "Записать голосовое").click();
  await isListening(page).toBe(true);
  await openChat(page, CHATS.launch.title);
  await isListening(page).toBe(false);
  await openChat(page, DIRECT.title);
  await page.locator(".composerRichInput:focus").waitFor();
});

test("the first file of a start can be attached without a network", async ({ server, openPerson }) => {
  const { page, context } = await openPerson(PEOPLE.pavel);
  const loading = new Set<string>();
  let changedAt = 0;
  const note = (change: "add" | "delete") => (request: Request) => {
    if (!request.url().includes("/assets/")) return;
    loading[change](request.url());
    changedAt = Date.now();
  };
  page.on("request", note("add"));
  page.on("requestfinished", note("delete"));
  await Promise.all([page.waitForRequest(/assets\/acceptFiles/), openChat(page, DIRECT.title)]);
  // The browser asks for so many files in several goes.
  await expect.poll(() => loading.size === 0 && Date.now() - changedAt > 1000).toBe(true);
  await context.setOffline(true);
  await pick(page, "Файл", [textFile("Смета.txt")]);
  await page.locator(".composer").getByText("Смета.txt").waitFor();
  await page.keyboard.press("Enter");
  await resendButton(page).waitFor();
  // Like a text, it only waits.
  expect(await page.getByText("Не удалось отправить сообщение").count()).toBe(0);
  await context.setOffline(false);
  await resendButton(page).click();
  await lastMessage(server).toMatchObject({ attachments: [{ name: "Смета.txt" }] });
});

test("a voice note that found no network is sent after a reload", async ({ server, openPerson }) => {
  const { page, context } = await openPerson(PEOPLE.pavel);
  await openChat(page, DIRECT.title);
  await plugMicrophone(page);
  await named(page, "Записать голосовое").click();
  await page.getByRole("timer").filter({ hasNotText: "0:00" }).waitFor();
  await context.setOffline(true);
  await page.keyboard.press("Enter");
  await resendButton(page).waitFor();
  await context.setOffline(false);
  await page.reload();
  await openChat(page, DIRECT.title);
  await resendButton(page).click();
  await lastMessage(server).toMatchObject({ attachments: [{ type: "audio/wav" }] });
});
