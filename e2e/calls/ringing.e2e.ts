import type { Page } from "playwright";
import { describe, expect } from "vitest";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { capturedTracks, expectMedia, liveCaptures, usesExternalMedia, watchMedia } from "../harness/callMedia.ts";
import { bubbles, chatRow, fieldText, openChat, signOut, write } from "../harness/chatPage.ts";
import { test as flowTest } from "../harness/fixtures.ts";
import { showMediaChat } from "../media/mediaPage.ts";
import { showContactCentre } from "../contactCentre/centrePages.ts";

const { pavel, marina, ilya } = PEOPLE;
const SEES_AND_HEARS = { sound: true, pictures: 1 };
/** Longer than any of the timeouts that would end a call which only seems to work. */
const HOLD_MS = 45_000;
const PATIENT = { timeout: 20_000 };

const press = (page: Page, name: string) => page.getByRole("button", { name, exact: true }).click();
const surface = (page: Page) => page.locator(".activeRoomSurface");
const openCaptures = (page: Page) =>
  expect.poll(async () => (await capturedTracks(page)).filter(({ state }) => state !== "ended"), PATIENT);

async function openQueueForm(page: Page): Promise<void> {
  await showContactCentre(page);
  await press(page, "Создать очередь");
}

const test = flowTest.extend<{ page: Page }>({
  page: async ({ openPerson, server }, provide) => {
    const { page } = await openPerson(pavel);
    await watchMedia(page);
    await chatRow(page, marina.name).waitFor();
    await expect.poll(() => server.sockets.count(pavel.id), PATIENT).toBe(1);
    await provide(page);
  },
});

test("a double press on hanging up does not call again", async ({ page, server }) => {
  await openChat(page, marina.name);
  await server.calls.start(marina.id, pavel.id, "audio");
  await press(page, "Принять");
  await press(page, "Выйти");
  // It stands where the first click was.
  const callAgain = page.getByRole("button", { name: "Начать аудиозвонок" });
  await callAgain.hover();
  await page.mouse.down({ clickCount: 2 });
  await page.mouse.up({ clickCount: 2 });
  expect(await callAgain.getAttribute("aria-busy")).not.toBe("true");
});

test("a search that a call interrupts goes on afterwards, and is not sent to the chat", async ({ page, server }) => {
  await openChat(page, CHATS.launch.title);
  await press(page, "Поиск по чату");
  const search = page.getByLabel("Поиск в чате");
  await search.fill("Мур");
  await server.calls.start(marina.id, pavel.id, "audio");
  await press(page, "Отклонить");
  await expect.poll(() => search.evaluate((field) => field === document.activeElement)).toBe(true);
  await page.keyboard.type("манск");
  expect(await search.inputValue()).toBe("Мурманск");
});

test("a menu that is open when a call comes does not lie on its buttons", async ({ page, server }) => {
  await openChat(page, marina.name);
  await page.locator("[data-message-id]").last().getByText(/./).first().click({ button: "right" });
  await page.getByRole("menuitem", { name: "Удалить у меня" }).waitFor();
  await server.calls.start(marina.id, pavel.id, "audio");
  await press(page, "Отклонить");
  expect(await page.getByRole("menuitem").count()).toBe(0);
});

test("two people ring, answer, see and hear each other for 45 s, chat with the call in a corner, and hang up", async ({
  page,
  openPerson,
}) => {
  const { page: hers } = await openPerson(marina);
  await watchMedia(hers);
  await openChat(hers, pavel.name);
  await press(hers, `Открыть данные: ${pavel.name}`);
  await press(hers, "Видео");
  await chatRow(hers, pavel.name).getByText("Идёт вызов").waitFor();

  await chatRow(page, marina.name).getByText("Входящий звонок").waitFor();
  await expect.poll(() => page.title(), PATIENT).toBe("Входящий звонок — Велмо");
  await page.getByRole("button", { name: "Принять" }).waitFor();
  expect(await capturedTracks(page)).toEqual([]);
  await press(page, "Принять");
  await Promise.all([expectMedia(page, SEES_AND_HEARS), expectMedia(hers, SEES_AND_HEARS)]);
  const captured = await capturedTracks(page);
  const heldUntil = performance.now() + HOLD_MS;

  // The corner is that of the window as it is by now.
  await page.setViewportSize({ width: 1400, height: 900 });
  await openChat(page, CHATS.launch.title);
  await write(page, "Я на звонке, но читаю");
  await bubbles(page, "Я на звонке, но читаю").waitFor();
  const corner = await surface(page).boundingBox();
  expect(corner).toMatchObject({ x: 1024, y: 344 });
  await page.getByRole("button", { name: "Переместить мини-окно" }).press("Shift+ArrowUp");
  expect(await surface(page).boundingBox()).toEqual({ ...corner, y: (corner?.y ?? 0) - 40 });
  await page.locator(".miniFrameHeader strong").hover();
  await page.mouse.down();
  await page.mouse.move(0, 0);
  await page.mouse.up();
  expect(await surface(page).boundingBox()).toMatchObject({ x: 16, y: 16 });
  await press(page, "Скрыть мини-окно");
  await expectMedia(page, { sound: true, pictures: 0 });

  await press(page, `Вернуться к звонку «${marina.name}»`);
  do await Promise.all([expectMedia(page, SEES_AND_HEARS), expectMedia(hers, SEES_AND_HEARS)]);
  while (performance.now() < heldUntil);
  expect(await capturedTracks(page)).toEqual(captured);
  await surface(page).hover();
  await press(page, "Свернуть звонок");
  // One writes on there. A key that is pressed before would miss the button.
  await page.locator(".composerRichInput:focus").waitFor();
  await page.getByRole("button", { name: "Выйти из звонка" }).press("Enter");
  for (const side of [page, hers]) {
    await surface(side).waitFor({ state: "detached" });
    await openCaptures(side).toEqual([]);
  }
  await page.locator(".composerRichInput:focus").waitFor();
}, 180_000);

test("a voice note stops for a call, and one that is heard during it goes on when somebody unmutes", async ({
  page,
  openPerson,
}) => {
  const { page: hers } = await openPerson(marina);
  await showMediaChat(page);
  const note = page.locator(".voicePlayer audio").first();
  const isPaused = () => note.evaluate((audio: HTMLAudioElement) => audio.paused);
  await note.evaluate((audio: HTMLAudioElement) => void (audio.loop = true));
  const listen = page.getByRole("button", { name: "Слушать голосовое сообщение" }).first();
  await listen.click();
  await expect.poll(isPaused, PATIENT).toBe(false);

  await openChat(hers, pavel.name);
  await press(hers, "Начать аудиозвонок");
  await press(page, "Принять");
  await expect.poll(isPaused, PATIENT).toBe(true);
  await expectMedia(page, { sound: true });
  await press(page, "Свернуть звонок");
  await listen.click();
  await expect.poll(isPaused, PATIENT).toBe(false);
  await press(hers, "Выключить микрофон");
  await expectMedia(page, { sound: false });
  await press(hers, "Включить микрофон");
  await expectMedia(page, { sound: true });
  expect(await isPaused()).toBe(false);
});

test.skipIf(usesExternalMedia)(
  "a call that finds a dialog open is answered over it, and takes nothing from it",
  async ({ page, server }) => {
    await openChat(page, CHATS.launch.title);
    await press(page, "Вложения");
    await page.getByRole("menuitem", { name: "Опрос" }).click();
    const question = page.getByLabel("Вопрос", { exact: true });
    await question.fill("Кто едет в Мурманск?");
    await server.calls.start(marina.id, pavel.id, "audio");
    await press(page, "Ответить");
    await expectMedia(page, { sound: true });
    await page.getByRole("alert").waitFor({ state: "detached" });
    expect(await question.inputValue()).toBe("Кто едет в Мурманск?");
  },
);

test("a page that is older than the release on the server shows polls, rings, and can answer", async ({
  page,
  server,
}) => {
  // Asked for with the rest of it, once the start is over.
  const files = [/assets\/PollCard.*js/, /assets\/CallPanelHost.*js/];
  for (const file of await Promise.all(files.map((name) => page.waitForRequest(name, PATIENT))))
    await page.evaluate(`import("${file.url()}").then(() => {})`);
  await page.route("**/assets/**", (route) => route.abort());
  await openChat(page, "Встреча команды запуска");
  await page.getByText("Что обсудим на встрече?").waitFor();
  const ringing = page.evaluate(
    () =>
      new Promise<void>((resolve) => {
        const sounds = AudioBufferSourceNode.prototype;
        const { start } = sounds;
        sounds.start = function (...when) {
          start.apply(this, when);
          resolve();
        };
      }),
  );
  await server.calls.start(marina.id, pavel.id, "audio");
  await ringing;
  await press(page, "Принять");
  await expect.poll(() => liveCaptures(page), PATIENT).toEqual(["microphone"]);
});

test("whoever declines a meeting goes on in the form that they are writing in", async ({ page, server }) => {
  await openQueueForm(page);
  const title = page.getByLabel("Название", { exact: true });
  await title.fill("202");
  await server.request(marina.id, `POST /v1/conversations/${CHATS.launch.id}/conference/start`);
  const dismissal = server.faults.hold("POST /v1/conference-sessions/:id/dismiss");
  await press(page, "Отклонить");
  await dismissal.next();
  await page.keyboard.type("7");
  expect(await title.inputValue()).toBe("2027");
});

flowTest("a meeting rings on a computer whose clock is ten minutes fast", async ({ openPerson, server }) => {
  const { page } = await openPerson(pavel, { path: "about:blank" });
  await page.clock.setSystemTime(Date.now() + 600_000);
  await page.goto("/");
  await chatRow(page, marina.name).waitFor();
  await server.request(marina.id, `POST /v1/conversations/${CHATS.launch.id}/conference/start`);
  await expect.poll(() => page.title(), PATIENT).toBe("Входящий звонок — Велмо");
});

test("a second caller is declined over a call that fills the screen", async ({ page, server }) => {
  await server.calls.start(marina.id, pavel.id, "video");
  await page.locator(".callStrip", { hasText: "Входящий звонок" }).click();
  await press(page, "Только аудио");
  await press(page, `Закрепить: ${marina.name}`);
  await press(page, "Открыть участника на весь экран");
  await server.calls.start(ilya.id, pavel.id, "audio");
  const caller = page.getByRole("alert").filter({ hasText: ilya.name });
  await caller.getByRole("button", { name: "Ответить" }).waitFor();
  await expectMedia(page, { sound: true });
  await caller.getByRole("button", { name: "Отклонить" }).click();
  await caller.waitFor({ state: "detached" });
  expect(await liveCaptures(page)).toEqual(["microphone"]);
});

test("a call is declined, missed, found after a reload, and answered on another device", async ({ page, server }) => {
  const ring = async () => {
    await server.calls.start(marina.id, pavel.id, "audio");
    await page.getByRole("button", { name: "Принять" }).waitFor();
  };
  await openChat(page, marina.name);
  const composer = page.locator(".composerRichInput");
  await composer.pressSequentially("15:0");
  await page.keyboard.press("ArrowLeft");
  await ring();
  await press(page, "Отклонить");
  await surface(page).waitFor({ state: "detached" });
  await page.locator(".composerRichInput:focus").waitFor();
  // The caret is where the sentence goes on.
  await page.keyboard.type("3");
  await expect.poll(() => composer.textContent(), PATIENT).toBe("15:30");
  expect(server.calls.current(marina.id)).toBeUndefined();

  await ring();
  // Her chat is open behind the call, where nobody reads it.
  for (const unread of [1, 2, 3]) {
    server.post(marina.id, CHATS.pavelMarina.id, "Возьми трубку");
    await chatRow(page, marina.name).getByLabel(`Непрочитанных: ${unread}`).waitFor();
  }
  await server.calls.leave(marina.id);
  await surface(page).waitFor({ state: "detached" });
  await expect.poll(() => page.title(), PATIENT).not.toContain("Входящий");

  await ring();
  await page.reload();
  await page.locator(".callStrip", { hasText: "Входящий звонок" }).click();
  await page.getByRole("button", { name: "Принять" }).waitFor();
  await server.calls.answer(pavel.id, { video: false });
  await page.getByRole("button", { name: `Звонок на другом устройстве «${marina.name}»` }).waitFor();
  expect(await capturedTracks(page)).toEqual([]);
  await press(page, "Войти на этом устройстве");
  await expect.poll(() => liveCaptures(page), PATIENT).toEqual(["microphone"]);

  server.revokeSessions(pavel.id);
  await page.getByLabel("Номер телефона", { exact: true }).waitFor();
  await openCaptures(page).toEqual([]);
});

describe.skipIf(usesExternalMedia)("alone at one computer", () => {
  test("Марина answers with a picture and returns the voice, and signing out ends the call", async ({
    page,
    server,
  }) => {
    server.settings.answersCalls = true;
    await openChat(page, marina.name);
    await press(page, "Начать аудиозвонок");
    await chatRow(page, marina.name).getByText("Идёт звонок").waitFor();
    await expectMedia(page, SEES_AND_HEARS);
    expect(await liveCaptures(page)).toEqual(["microphone"]);

    await press(page, "Свернуть звонок");
    await page.keyboard.type("OK, ");
    await press(page, "Выключить микрофон");
    // The space goes into the sentence, and does not press the button again.
    await page.keyboard.type("one moment");
    await fieldText(page).toBe("OK, one moment");
    await openCaptures(page).toEqual([{ source: "microphone", state: "disabled" }]);
    await page.keyboard.press("Enter");

    await signOut(page);
    await openCaptures(page).toEqual([]);
    await expect.poll(() => server.calls.current(marina.id), PATIENT).toBeUndefined();
  });
});
