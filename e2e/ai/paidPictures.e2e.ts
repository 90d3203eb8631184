import type { Page } from "playwright";
import { expect } from "vitest";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { named, photo, pick } from "../attaching/attachingPage.ts";
import { field, openChat, signOut } from "../harness/chatPage.ts";
import { test as flowTest } from "../harness/fixtures.ts";

const JOBS = "/v1/conversations/:id/image-edits";
const START = `POST ${JOBS}`;

const test = flowTest.extend({ serverOptions: { answerPace: 0 } });

async function openCoverTab(page: Page): Promise<void> {
  await openChat(page, CHATS.launch.title);
  await named(page, "Создать пост с ИИ").click();
  await page.getByRole("radio", { name: "Изображение" }).click();
  await page.getByText("Генерация расходует токены пространства «").waitFor();
}

async function orderCover(page: Page): Promise<void> {
  await page.getByLabel("Запрос для изображения").fill("Горы на закате");
  await page.getByRole("button", { name: /^Создать (другое )?изображение$/ }).dblclick();
}

async function orderEdit(page: Page): Promise<void> {
  await named(page, "Изменить с ИИ").click();
  await page.getByLabel("Что изменить на фото").fill("Сделай чёрно-белым");
  await page.getByLabel("Платящее пространство").selectOption({ index: 1 });
  await page.getByRole("dialog").getByRole("button", { name: "Создать" }).dblclick();
}

function storedJobs(page: Page) {
  const count = () =>
    new Promise<number>((resolve) => {
      const opening = indexedDB.open("velmo-image-edit-operations");
      opening.onsuccess = () => {
        const counting = opening.result.transaction("operations").objectStore("operations").count();
        counting.onsuccess = () => resolve(counting.result);
        opening.result.close();
      };
    });
  return expect.poll(() => page.evaluate(count));
}

test("a cover is paid for once through a double press, a second tab and a reload, and goes out with its post", async ({
  server,
  openPerson,
}) => {
  const { page, context } = await openPerson(PEOPLE.pavel);
  const second = await context.newPage();
  await second.goto(page.url());
  await openCoverTab(second);
  await openCoverTab(page);
  const answers = server.faults.hold(START);
  await orderCover(page);
  await answers.next();
  await orderCover(second);
  await second.getByAltText("Обложка поста").waitFor();
  await second.close();

  await page.reload();
  await openChat(page, CHATS.launch.title);
  await page.keyboard.insertText("Скоро");
  await named(page, "Исправить текст").click();
  await named(page, "Создать пост").click();
  await page.getByRole("radio", { name: "Изображение" }).click();
  // It was made for another text.
  await named(page, "Использовать готовое изображение").waitFor();
  await field(page).last().fill("");
  await openCoverTab(page);
  await page.getByAltText("Обложка поста").waitFor();
  await named(page, "Перейти к тексту").click();
  await page.getByRole("textbox", { name: "Ваш запрос" }).fill("тираж первого июня");
  await named(page, "Стиль").click();
  await named(page, "Без перевода").click();
  await named(page, "Без перевода").last().click();
  await page.getByLabel("Эмодзи", { exact: true }).selectOption("none");
  await page.keyboard.press("Escape");
  await named(page, "Создать текст").click();
  await named(page, "Добавить в черновик").waitFor();
  await page.getByRole("radio", { name: "Изображение" }).click();
  // However the sheet has changed its height, the thread behind it still shows its end.
  const toEnd = (body: Element) => body.scrollHeight - body.scrollTop - body.clientHeight;
  await expect.poll(() => page.locator(".threadBody").evaluate(toEnd)).toBeLessThan(2);
  await named(page, "Добавить в черновик").click();
  await named(page, "Отправить").click();
  await expect
    .poll(() => server.messages(CHATS.launch.id).at(-1))
    .toMatchObject({ body: "**Тираж первого июня**\n\nСледите за новостями.", attachments: [{ width: 1280 }] });
  expect(server.requests(START)).toHaveLength(1);
  await storedJobs(page).toBe(0);
});

test("a request that never arrived is given up only much later; a sign-out leaves no job behind", async ({
  server,
  openPerson,
}) => {
  const { page } = await openPerson(PEOPLE.pavel);
  await openCoverTab(page);
  const outage = server.faults.drop(START);
  await orderCover(page);
  await page.getByText("Сервер пока не получил этот запрос.").waitFor();
  expect(await named(page, "Создать изображение").isDisabled()).toBe(true);
  outage.remove();
  await page.evaluate(() => {
    const now = Date.now;
    Date.now = () => now() + 6 * 60_000;
  });
  await named(page, "Проверить результат").click();
  await page.getByText("Запрос не дошёл до сервера.").waitFor();

  const answers = server.faults.hold(START);
  await orderCover(page);
  const late = await answers.next();
  await signOut(page);
  await storedJobs(page).toBe(0);
  const answered = page.waitForResponse(/image-edits$/);
  late.release();
  await answered;
  await page.waitForLoadState("networkidle");
  await storedJobs(page).toBe(0);
});

test("a photo's job outlives a lost answer, a failed download, a reload and a refused second order", async ({
  server,
  openPerson,
}) => {
  const { page } = await openPerson(PEOPLE.pavel);
  await openChat(page, CHATS.pavelMarina.title);
  await pick(page, "Изображение", [photo("Рассвет.jpg")]);
  server.faults.refuse(`GET ${JOBS}/:job/result`);
  server.faults.drop(START, { lose: "answer" });
  await orderEdit(page);
  await page.getByText("Не удалось получить результат.").waitFor();
  expect(await named(page, "Создаём…").isDisabled()).toBe(true);
  await page.keyboard.press("Escape");
  await field(page).press("Enter");
  await page.getByText("Сначала примените или отбросьте результат ИИ в редакторе фото.").waitFor();

  server.faults.clear();
  const asked = server.requests(START).length;
  await page.reload();
  await openChat(page, CHATS.pavelMarina.title);
  await named(page, "Просмотреть и изменить фото").click();
  expect(await named(page, "Отправить · 1").isDisabled()).toBe(true);
  await named(page, "Изменить с ИИ").click();
  await named(page, "Создать ещё").waitFor();
  expect(server.requests(START)).toHaveLength(asked);

  server.faults.refuse(START, { status: 402, code: "image_edit_quota", message: "Недостаточно токенов." });
  await named(page, "Создать ещё").click();
  await page.getByText("Недостаточно токенов.").waitFor();
  await named(page, "Применить и вернуться").click();
  await named(page, "Отменить правку").waitFor();
  await storedJobs(page).toBe(0);
  await named(page, "Отправить · 1").click();
  await expect
    .poll(() => server.messages(CHATS.pavelMarina.id).at(-1))
    .toMatchObject({ attachments: [{ name: expect.stringMatching(/^ai-/) }] });
});

test("the picture of a sent message takes a result only while it is the one that the job saw", async ({
  server,
  openPerson,
}) => {
  const { page } = await openPerson(PEOPLE.pavel);
  await openChat(page, CHATS.pavelMarina.title);
  await page.keyboard.type("Кадр");
  await pick(page, "Изображение", [photo("Рассвет.jpg")]);
  await named(page, "Отправить · 1").click();
  await page.getByRole("dialog").waitFor({ state: "detached" });
  await page.locator("[data-message-id^=local-]").waitFor({ state: "detached" });
  await field(page).press("ArrowUp");
  const openEditor = () =>
    page
      .getByRole("region", { name: "Вложения сообщения: 1" })
      .getByRole("button", { name: /Изменить|Редактировать/ })
      .click();
  await openEditor();
  await named(page, "Повернуть").click();
  await orderEdit(page);
  await named(page, "Не применять и вернуться").click();
  await named(page, "Отменить изменения фото").click();
  await openEditor();
  expect(await named(page, "Отменить правку").isDisabled()).toBe(true);
  await orderEdit(page);
  await named(page, "Создать ещё").waitFor();
  await page.keyboard.press("Escape");

  await openEditor();
  await named(page, "Повернуть").click();
  await named(page, "Изменить с ИИ").click();
  await page.getByText("Фото уже изменилось.").waitFor();
  expect(await named(page, "Применить и вернуться").isDisabled()).toBe(true);
  await named(page, "Создать ещё").click();
  await named(page, "Применить и вернуться").click();
  await named(page, "Готово").click();
  await named(page, "Сохранить изменения").click();
  await expect
    .poll(() => server.messages(CHATS.pavelMarina.id).at(-1))
    .toMatchObject({ attachments: [{ name: expect.stringMatching(/^ai-/), width: 800, height: 1200 }] });
});

test("an uploaded cover gives way only to a picture that was really made, and none is ordered while a charge is checked", async ({
  server,
  openPerson,
}) => {
  const { page } = await openPerson(PEOPLE.pavel);
  await openCoverTab(page);
  const coverWidth = () =>
    expect.poll(() => page.getByAltText("Обложка поста").evaluate((image: HTMLImageElement) => image.naturalWidth));
  const picker = page.locator(".aiEditor input[type=file]");
  await picker.setInputFiles({ ...photo("Кот.gif"), mimeType: "image/gif" });
  await page.getByText("Выберите PNG, JPEG или WebP до 20 МБ.").waitFor();
  await picker.setInputFiles(photo("Своя.jpg"));
  await page.getByLabel("Запрос для изображения").fill("Горы #сбой");
  await named(page, "Создать изображение").click();
  await page.getByText("Провайдер не смог создать изображение.").waitFor();
  await coverWidth().toBe(1200);

  const checking = server.faults.prepare(`GET ${JOBS}/:job`, { status: "reconciliation" });
  await named(page, "Создать изображение").click();
  await page.getByText("Проверяем оплату запроса.").waitFor();
  expect(await named(page, "Создать изображение").isDisabled()).toBe(true);
  checking.remove();
  await named(page, "Проверить результат").click();
  await coverWidth().toBe(1280);

  // The rejected picture goes with its post, and not into the next one.
  await picker.setInputFiles(photo("Своя.jpg"));
  await coverWidth().toBe(1200);
  await named(page, "Перейти к тексту").click();
  await page.getByRole("textbox", { name: "Ваш запрос" }).fill("тираж первого июня");
  await named(page, "Создать текст").click();
  await named(page, "Добавить в черновик").click();
  await named(page, "Просмотреть и изменить фото").waitFor();
  await storedJobs(page).toBe(0);
});
