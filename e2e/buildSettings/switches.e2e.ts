/*
 * Runs the app from a build whose settings are turned round, and checks what each change does to a
 * person using it. The first test follows messages into the browser's database, through a reload,
 * a lost network and a sign-out. The second keeps a voice note playing across chats, and the third
 * looks for things that must be missing, then reads the operator's details on the sign-in page.
 * All three sign in as the same person.
 */
import type { Page } from "playwright";
import { expect } from "vitest";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { named, photo, pick } from "../attaching/attachingPage.ts";
import { builtWith } from "../harness/builtWith.ts";
import { bubbles, fieldText, openChat, signOut } from "../harness/chatPage.ts";
import { showMediaChat } from "../media/mediaPage.ts";

/**
 * Every switch the other way round than in the usual build, and what the sign-in page shows only with a value. The tab
 * of folders has a test of its own.
 */
const test = builtWith({
  VITE_ENABLE_BOUNDED_HISTORY: "true",
  VITE_ENABLE_CHANNELS: "false",
  VITE_MEDIA_COMPOSER_ENABLED: "false",
  VITE_ENABLE_CONVERSATION_DRAFTS: "false",
  VITE_INVITE_ONLY_SIGNUP_ENABLED: "false",
  VITE_PERFORMANCE_MONITOR_ENABLED: "true",
  VITE_DOWNLOADS_DESKTOP_ONLY: "true",
  VITE_DOWNLOADS_BASE_URL: "https://downloads.example",
  VITE_ANDROID_STORE_URL: "https://store.example",
  VITE_PUBLIC_SITE_URL: "https://site.example",
  VITE_OPERATOR_LEGAL_NAME: "ООО «Пример»",
  VITE_OPERATOR_INN: "7700000000",
  VITE_OPERATOR_KPP: "770001001",
  VITE_OPERATOR_WEB_HOST: "127.0.0.1",
  VITE_PUBLIC_WEB_HOSTS: "site.example, 127.0.0.1",
});

const DIRECT = CHATS.pavelMarina;
/**
 * The messages are looked for by number, from "Сообщение 1" to "Сообщение 150". With so many, the
 * first is reached by scrolling up from the end.
 */
const GROUP = { title: "Длинная история", memberIds: [PEOPLE.pavel.id, PEOPLE.marina.id], history: 150 };

/**
 * Returns all stored messages as one JSON text, so an emptied store reads as "[]". The app must
 * have created the database before: opening a missing one makes it without stores, and the
 * transaction then throws.
 */
function storedHistory(page: Page): Promise<string> {
  return page.evaluate(async () => {
    const done = <Result>(request: IDBRequest<Result>) =>
      new Promise<Result>((resolve, reject) => {
        request.onsuccess = () => resolve(request.result);
        request.onerror = () => reject(request.error);
      });
    const database = await done(indexedDB.open("velmo.history.v1"));
    const messages = await done(database.transaction("messages").objectStore("messages").getAll());
    // A connection left open would block the app from deleting or upgrading its database.
    database.close();
    return JSON.stringify(messages);
  });
}

test("the device keeps what was read: chats open and page back without a network, and a sign-out leaves none", async ({
  openPerson,
  server,
}) => {
  server.createGroup(GROUP);
  const { page } = await openPerson(PEOPLE.pavel);
  await openChat(page, GROUP.title);
  const showFirst = async () => {
    await page.locator(".threadBody").hover();
    await expect
      .poll(async () => {
        // Each poll scrolls up once more, which gives older messages time to come in between. The
        // match is exact because "Сообщение 1" also begins "Сообщение 10" and "Сообщение 150".
        await page.mouse.wheel(0, -3000);
        return page.getByText("Сообщение 1", { exact: true }).count();
      })
      .toBe(1);
  };
  await showFirst();
  await expect.poll(() => storedHistory(page)).toContain('Сообщение 1"');

  await page.reload();
  await openChat(page, DIRECT.title);
  // The network goes while another chat is open after the reload. The group has not been opened
  // since then, so its messages have to come from the device.
  server.goOffline();
  await openChat(page, GROUP.title);
  await bubbles(page, "Сообщение 150").waitFor();
  await showFirst();

  server.goOnline();
  await signOut(page);
  await expect.poll(() => storedHistory(page)).toBe("[]");
});

test("a voice note plays on in another chat", async ({ openPerson }) => {
  const { page } = await openPerson(PEOPLE.pavel);
  await showMediaChat(page);
  await page
    .getByRole("button", { name: /Слушать голосовое сообщение/ })
    .first()
    .click();
  // Tells whether the note is sounding, not how far it has got: true when it is not paused and has
  // moved past zero.
  const time = () =>
    page.locator("audio").evaluate((audio: HTMLAudioElement) => !audio.paused && audio.currentTime > 0);
  await expect.poll(time).toBe(true);
  // It is over in four seconds, in which a busy machine may not get to the other chat.
  await page.locator("audio").evaluate((audio: HTMLAudioElement) => void (audio.loop = true));
  await page.locator(".chatRow").first().click();
  await page.getByText("Слушать голосовое сообщение").first().waitFor({ state: "detached" });
  // Asked once and not polled, because the sound must still be going after the first chat's
  // messages have left the page.
  expect(await time()).toBe(true);
  await named(page, "Остановить воспроизведение").click();
  await expect.poll(() => page.locator("audio").count()).toBe(0);
});

test("what is switched off is nowhere to be found, and the sign-in page names its operator", async ({
  openPerson,
  server,
}) => {
  const { page } = await openPerson(PEOPLE.pavel);
  await openChat(page, DIRECT.title);
  expect(await page.getByRole("button", { name: /^(Каналы|Треды|Инвайты)/ }).count()).toBe(0);
  expect(await page.evaluate(() => globalThis.velmoPerformance !== undefined)).toBe(true);

  const picture = photo("Рассвет.jpeg", 200, 300, 200);
  await pick(page, "Изображение", [picture]);
  await page.getByRole("region", { name: "Черновик вложений" }).waitFor();
  expect([await page.locator("dialog").count(), await named(page, "Просмотреть и изменить фото").count()]).toEqual([
    0, 0,
  ]);
  await named(page, "Отправить").click();
  // The size on the server equals the length of the picked file, so the picture was sent without
  // being encoded anew.
  await expect.poll(() => server.messages(DIRECT.id).at(-1)?.attachments[0]?.size).toBe(picture.buffer.length);

  await page.locator(".composerRichInput").click();
  await page.keyboard.type("Забудется");
  await page.reload();
  await openChat(page, DIRECT.title);
  await fieldText(page).toBe("");

  await signOut(page);
  expect(await page.getByText(/только по приглашению/).count()).toBe(0);
  await page.locator(".downloads > summary").first().click();
  await page.getByRole("link", { name: /Linux/ }).first().waitFor();
  // The Android link stays away although a store address is set, because downloads are limited to
  // the desktop in this build.
  expect(await page.getByRole("link", { name: /Android/ }).count()).toBe(0);
  await page.locator('a[href="https://site.example"]').first().waitFor();
  await page.getByText("ООО «Пример» · ИНН 7700000000 · КПП 770001001").waitFor();
  await page.getByRole("link", { name: "Оферта" }).waitFor();
});
