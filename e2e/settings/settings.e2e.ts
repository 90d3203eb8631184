import type { Locator, Page } from "playwright";
import { expect } from "vitest";
import { encodeRingtoneWav } from "../../client/session/personalMedia/ringtoneWav.ts";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { chatRow, openChat, signOut } from "../harness/chatPage.ts";
import { test } from "../harness/desktop.ts";

const PICTURE = {
  name: "picture.png",
  mimeType: "image/png",
  buffer: Buffer.from(
    "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==",
    "base64",
  ),
};

const button = (within: Page | Locator, name: string) => within.getByRole("button", { name, exact: true });
const radio = (page: Page, name: string) => page.getByRole("radio", { name, exact: true });
const menuRow = (page: Page, name: string) =>
  page.getByRole("navigation", { name: "Настройки профиля" }).getByRole("button", { name });
const theme = (page: Page) => expect.poll(() => page.locator("html").getAttribute("data-theme"));
const style = (element: Locator, name: string) =>
  expect.poll(() => element.evaluate((node, property) => getComputedStyle(node).getPropertyValue(property), name));

async function openSettings(page: Page, name: string): Promise<void> {
  await button(page, "Открыть профиль").click();
  await menuRow(page, name).click();
}

test("a new name and photo reach a colleague, also after a reload in between; what was given up is gone", async ({
  server,
  openPerson,
}) => {
  const [{ page }, colleague] = await Promise.all([openPerson(PEOPLE.pavel), openPerson(PEOPLE.marina)]);
  await chatRow(colleague.page, PEOPLE.pavel.name).waitFor();
  await expect.poll(() => server.sockets.count(PEOPLE.marina.id)).toBe(1);
  const lastName = page.getByLabel("Фамилия");
  await button(page, "Открыть профиль").click();

  await button(page, "Редактировать профиль").click();
  await lastName.fill(" ");
  expect(await button(page, "Сохранить профиль").isDisabled()).toBe(true);
  await page.keyboard.press("Escape");
  await button(page, "Редактировать профиль").click();
  expect(await lastName.inputValue()).toBe(PEOPLE.pavel.lastName);

  await page.getByLabel("Изменить фото профиля").setInputFiles(PICTURE);
  await page.locator('.ownPhoto img[src^="blob:"]').waitFor();
  await lastName.fill("Северов");
  const held = server.faults.hold("PUT /v1/profile/me");
  await page.keyboard.press("Enter");
  await held.next();
  await page.keyboard.press("Escape");
  expect(await button(page, "Назад к профилю").isDisabled()).toBe(true);
  held.remove();
  await page.getByRole("region", { name: "Личные данные" }).getByText("Павел Северов").waitFor();
  const photo = chatRow(colleague.page, "Павел Северов").locator(".avatarFace img").first();
  await expect.poll(() => photo.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(1);

  await button(page, "Редактировать профиль").click();
  await lastName.fill("Ещё не дописано");
  await button(page, "Удалить фото").click();
  await photo.waitFor({ state: "detached" });
  await button(page, "Удалить фото").waitFor({ state: "detached" });
  expect(await lastName.inputValue()).toBe("Ещё не дописано");

  await page.reload();
  await button(page, "Открыть профиль").click();
  await button(page, "Редактировать профиль").click();
  expect(await lastName.inputValue()).toBe("Ещё не дописано");
  await button(page, "Отмена").click();
  await button(page, "Редактировать профиль").click();
  expect(await lastName.inputValue()).toBe("Северов");
});

test("theme and text size show at once, outlive a reload and stay on this device", async ({ openPerson }) => {
  const { page } = await openPerson(PEOPLE.pavel, { colorScheme: "light" });
  await openSettings(page, "Оформление");
  await radio(page, "Telegram").click();
  await theme(page).toBe("telegram");
  await radio(page, "Тёмная").click();
  await theme(page).toBe("dark");
  await radio(page, "20").click();
  await style(page.locator(".textPreview .bubble").first(), "font-size").toBe("20px");
  await expect.poll(() => radio(page, "Тёмная").isEnabled()).toBe(true);
  await button(page, "Открыть профиль").click();
  await menuRow(page, "Оформление").getByText("Тёмная").waitFor();

  await page.reload();
  await openChat(page, CHATS.pavelMarina.title);
  await theme(page).toBe("dark");
  await style(page.locator(".bubble").last(), "font-size").toBe("20px");

  const other = await openPerson(PEOPLE.pavel, { colorScheme: "light" });
  await button(other.page, "Открыть профиль").click();
  await menuRow(other.page, "Оформление").getByText("Авто").waitFor();
  await theme(other.page).toBe("light");
});

test("a refused change is taken back and explained", async ({ server, openPerson }) => {
  const { page } = await openPerson(PEOPLE.pavel, { colorScheme: "light" });
  await openSettings(page, "Оформление");
  const threads = page.getByRole("switch");
  const routes = ["PUT /v1/auth/devices/me", "PUT /v1/profile/me"];
  const holds = routes.map((route) => server.faults.hold(route));
  for (const route of routes) server.faults.refuse(route, { status: 500, message: "Сервер занят.", times: 1 });

  await radio(page, "Тёмная").click();
  await threads.click();
  await theme(page).toBe("dark");
  await expect.poll(() => threads.isChecked()).toBe(true);
  for (const held of holds) held.remove();

  await page.getByRole("alert").getByText("Сервер занят.").waitFor();
  await page.getByRole("alert").getByText("Не удалось сохранить отображение тредов").waitFor();
  await theme(page).toBe("light");
  expect(await threads.isChecked()).toBe(false);

  await button(page, "Назад к профилю").click();
  await menuRow(page, "Оформление").click();
  await threads.waitFor();
  expect(await page.getByText("Не удалось сохранить отображение тредов").count()).toBe(0);
  await threads.click();
  await expect
    .poll(() => server.request(PEOPLE.pavel.id, "GET /v1/profile/me"))
    .toMatchObject({
      hide_threads_from_chat_lists: true,
    });
});

test("another device is signed out from the list, after a question", async ({ server, openPerson }) => {
  const other = await openPerson(PEOPLE.pavel);
  await chatRow(other.page, CHATS.launch.title).waitFor();
  const { page } = await openPerson(PEOPLE.pavel);
  await openSettings(page, "Устройства");
  const question = page.getByRole("alertdialog");

  await button(page, "Отключить").click();
  await question.waitFor();
  await page.keyboard.press("Escape");
  await button(page, "Отключить").click();
  expect(server.requests("DELETE /v1/auth/devices/:id/sessions")).toEqual([]);
  await button(question, "Отключить").click();

  await page.locator("section:focus", { hasText: "Других активных устройств нет." }).waitFor();
  await other.page.getByLabel("Номер телефона", { exact: true }).waitFor();
});

test("a connected account shows its agents and is revoked everywhere", async ({ openPerson }) => {
  const { page } = await openPerson(PEOPLE.pavel);
  await openSettings(page, "Подключённые аккаунты");
  const calendar = page.getByRole("button", { name: "Рабочий календарь" });
  await calendar.click();
  await page.getByText("Подбор времени для встреч · активно").waitFor();
  await button(page, "Отключить везде").click();
  await button(page.getByRole("alertdialog"), "Отключить").click();
  await calendar.getByText("Отключено").waitFor();
  await button(page, "Назад к профилю").click();
  await menuRow(page, "Подключённые аккаунты").getByText("1").waitFor();
});

test("a background reaches other computers, is kept on them, and leaves with its owner", async ({
  server,
  openPerson,
}) => {
  const [{ page }, { page: other }] = await Promise.all([openPerson(PEOPLE.pavel), openPerson(PEOPLE.pavel)]);
  const ground = () => style(other.locator(".threadStage"), "background-image");
  const keptPictures = () =>
    other.evaluate(async () => {
      const result = <T>(request: IDBRequest<T>) =>
        new Promise<T>((resolve) => (request.onsuccess = () => resolve(request.result)));
      const database = await result(indexedDB.open("velmo-workspace-backgrounds"));
      return result(database.transaction("images").objectStore("images").count()).finally(() => database.close());
    });
  await openChat(other, CHATS.pavelMarina.title);
  await openSettings(page, "Оформление");
  await expect.poll(() => server.sockets.count(PEOPLE.pavel.id)).toBe(2);
  await page.getByLabel("Изображение фона на компьютере").setInputFiles(PICTURE);
  await ground().toContain("blob:");
  await expect.poll(keptPictures).toBe(1);

  server.faults.drop("GET /v1/profile/me/workspace-background/assets/:id");
  await other.reload();
  await openChat(other, CHATS.pavelMarina.title);
  await ground().toContain("blob:");
  await other.emulateMedia({ colorScheme: "dark" });
  await ground().not.toContain("blob:");

  await signOut(other);
  await expect.poll(keptPictures).toBe(0);
  await button(page, "Вернуть стандартный фон").click();
  await page.getByText("Стандартный фон", { exact: true }).waitFor();
});

test("a ringtone is heard before it is saved, and can be given up again", async ({ server, openPerson }) => {
  const { page } = await openPerson(PEOPLE.pavel);
  await openSettings(page, "Уведомления");
  const pick = (name: string, content: Uint8Array) =>
    page.getByLabel("Файл мелодии").setInputFiles({ name, mimeType: "audio/wav", buffer: Buffer.from(content) });

  await pick("noise.wav", Uint8Array.of(1, 2, 3));
  await page.getByRole("alert").getByText("Не удалось открыть аудиофайл").waitFor();
  await pick("silence.wav", encodeRingtoneWav(new Float32Array(25 * 32_000)));
  await page.getByText("Новая мелодия").waitFor();
  await button(page, "Прослушать").click();
  await button(page, "Остановить").click();
  await button(page, "Сохранить мелодию").click();
  await page.getByText("Своя мелодия").waitFor();

  await server.request(PEOPLE.pavel.id, "DELETE /v1/profile/me/ringtone");
  await page.getByText("Классический двойной звонок").waitFor();
});

test("on a phone the overview returns as it was left, and Escape leads back to the list", async ({ openPerson }) => {
  const { page } = await openPerson(PEOPLE.pavel, { viewport: { width: 390, height: 560 } });
  await page.getByRole("tab", { name: "Профиль" }).click();
  const about = menuRow(page, "О Велмо");
  await about.scrollIntoViewIfNeeded();
  await about.click();
  await page.locator("h2:focus", { hasText: "О Велмо" }).waitFor();

  await page.keyboard.press("Escape");
  await about.and(page.locator(":focus")).waitFor();
  expect((await about.boundingBox())?.y).toBeLessThan(560);
  await page.keyboard.press("Escape");
  await chatRow(page, CHATS.launch.title).waitFor();
});

test("a profile whose code can't be fetched leaves a way back to the chats", async ({ openPerson }) => {
  const { page } = await openPerson(PEOPLE.pavel, { viewport: { width: 390, height: 844 }, path: "about:blank" });
  await page.route("**/assets/OwnProfilePage*", (route) => route.abort());
  await page.goto("/");
  await page.getByRole("tab", { name: "Профиль" }).click();
  await page.getByText("Не удалось открыть экран").waitFor();
  await button(page, "Назад к чату").click();
  await chatRow(page, CHATS.launch.title).waitFor();
});

test("on the desktop files pass the bridge, and links leave for the server's own pages", async ({
  server,
  openDesktop,
}) => {
  const { app, main } = await openDesktop(PEOPLE.pavel);
  const { page } = main;
  const isDrawn = (picture: Locator) =>
    expect.poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBe(1);
  await openSettings(page, "Оформление");
  await page.getByLabel("Изображение фона на компьютере").setInputFiles(PICTURE);
  await isDrawn(page.getByAltText("Выбранный фон на компьютере"));

  await button(page, "Назад к профилю").click();
  await button(page, "Редактировать профиль").click();
  await page.getByLabel("Изменить фото профиля").setInputFiles(PICTURE);
  await button(page, "Сохранить профиль").click();
  await isDrawn(page.getByRole("region", { name: "Личные данные" }).locator("img"));

  await menuRow(page, "Аккаунт и безопасность").click();
  await button(page, "Отключить Северный банк").waitFor();
  await page.getByRole("link", { name: "Удалить аккаунт" }).click();
  await expect
    .poll(async () => (await app.controls.records()).openedLinks)
    .toEqual([`${server.origin}/legal/account-deletion`]);
});
