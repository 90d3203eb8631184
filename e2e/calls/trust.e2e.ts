// Microphone, camera and screen are live only while the screen says so. All of it is read at the tracks.
import type { Page } from "playwright";
import { expect } from "vitest";
import type { MessengerServer } from "../../platform/messenger/server.ts";
import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { capturedTracks, liveCaptures, watchMedia } from "../harness/callMedia.ts";
import { chatRow, openChat, signOut } from "../harness/chatPage.ts";
import { test as flowTest } from "../harness/fixtures.ts";

type Device = "audio" | "video";

/** Stands where the browser asks for a permission and opens the device. */
interface Prompts {
  /** "wait", or the name of the error to fail with. Without one the device opens. */
  answers: Partial<Record<Device, string>>;
  waiting: (() => Promise<unknown>)[];
}

declare global {
  var devicePrompts: Prompts;
}

const { pavel, marina } = PEOPLE;
const PATIENT = { timeout: 30_000 };

const test = flowTest.extend<{ page: Page }>({
  page: async ({ openPerson, server }, provide) => {
    const { page } = await openPerson(pavel, { viewport: { width: 1440, height: 900 } });
    await watchMedia(page);
    await page.evaluate(installPrompts);
    await chatRow(page, marina.name).waitFor();
    await expect.poll(() => server.sockets.count(pavel.id), PATIENT).toBe(1);
    await server.calls.start(marina.id, pavel.id, "video");
    await provide(page);
  },
});

const ENDINGS: [string, (page: Page, server: MessengerServer) => Promise<unknown>][] = [
  [
    "hanging up, though the server does not hear of it",
    (page, server) => {
      server.faults.refuse("POST /v1/calls/:id/leave", { status: 503 });
      return press(page, "Выйти");
    },
  ],
  ["signing out", (page) => signOut(page)],
  [
    "a session that the server ends",
    (page, server) => {
      server.revokeSessions(pavel.id);
      return page.getByLabel("Номер телефона", { exact: true }).waitFor();
    },
  ],
];

test.for(ENDINGS)("%s closes what is open, and what a prompt allows afterwards", async ([, end], { page, server }) => {
  await answerPrompts(page, { video: "wait" });
  await press(page, "Принять");
  await promptIsOpen(page);
  await press(page, "Показ экрана");
  await live(page).toEqual(["microphone", "screen"]);

  await end(page, server);
  await unended(page).toEqual([]);
  await allow(page);
  await unended(page).toEqual([]);
  expect(await capturedTracks(page)).toContainEqual({ source: "camera", state: "ended" });
});

test("a microphone that is allowed late obeys the mute, or the end of the call, that came first", async ({
  page,
  server,
}) => {
  await answerPrompts(page, { audio: "wait" });
  await press(page, "Только аудио");
  await promptIsOpen(page);
  await server.calls.leave(marina.id);
  await page.locator(".activeRoomSurface").waitFor({ state: "detached" });
  await allow(page);
  await expect.poll(() => capturedTracks(page), PATIENT).toEqual([{ source: "microphone", state: "ended" }]);

  await server.calls.start(marina.id, pavel.id, "audio");
  await press(page, "Принять");
  await promptIsOpen(page);
  await press(page, "Включаем микрофон");
  await answerPrompts(page, {});
  await allow(page);
  await page.getByRole("button", { name: "Включить микрофон", exact: true }).waitFor();
  await live(page).toEqual([]);
  await press(page, "Включить микрофон");
  await live(page).toEqual(["microphone"]);
});

test("of two tabs only the one that answered, called or took the call over has the microphone", async ({
  page,
  server,
}) => {
  const other = await page.context().newPage();
  const banner = other.locator("button.callStrip");
  await watchMedia(other);
  await other.goto("/");
  await banner.click();
  await other.getByRole("button", { name: "Принять" }).waitFor();
  await press(page, "Только аудио");
  await live(page).toEqual(["microphone"]);
  await banner.getByText("Вернуться").waitFor();
  await server.calls.leave(marina.id);
  await banner.waitFor({ state: "detached" });

  await openChat(page, marina.name);
  await page.getByRole("button", { name: "Начать аудиозвонок" }).click();
  await live(page).toEqual(["microphone"]);
  await banner.getByText("Идёт вызов").waitFor();
  expect(await capturedTracks(other)).toEqual([]);

  await banner.click();
  await page.getByText("Звонок продолжается в другой вкладке").waitFor();
  await unended(page).toEqual([]);
  await live(other).toEqual(["microphone"]);
  await press(page, "Подключиться заново");
  await live(page).toEqual(["microphone"]);
  await unended(other).toEqual([]);

  // The way out of the tab that has lost the call hangs up for nobody.
  await press(other, "Закрыть");
  await banner.getByText("Идёт вызов").waitFor();
  await live(page).toEqual(["microphone"]);
  expect(server.requests("POST /v1/calls/:id/leave")).toEqual([]);
});

test("a refused, missing or busy device is told of with a next step, and works at the next press", async ({ page }) => {
  const failures = [
    ["NotAllowedError", /Нет доступа к микрофону\. Разрешите/, /Нет доступа к камере\. Разрешите/],
    ["NotFoundError", /Микрофон не найден\. Подключите/, /Камера не найдена\. Подключите/],
    ["NotReadableError", /Микрофон занят.+Закройте/, /камеру.+занята.+Закройте/],
  ] as const;
  await answerPrompts(page, { audio: "NotAllowedError", video: "NotAllowedError" });
  await press(page, "Принять");
  await page.getByText(/Нет доступа к/).waitFor();

  for (const [error, ofMicrophone, ofCamera] of failures) {
    await answerPrompts(page, { audio: error, video: error });
    await press(page, "Включить видео");
    await page.getByText(ofCamera).waitFor();
    await press(page, "Включить микрофон");
    await page.getByText(ofMicrophone).waitFor();
  }
  expect(await capturedTracks(page)).toEqual([]);

  await answerPrompts(page, {});
  await press(page, "Включить микрофон");
  await live(page).toEqual(["microphone"]);
  await press(page, "Включить видео");
  await live(page).toEqual(["camera", "microphone"]);
  await page.getByText(failures[2][1]).waitFor({ state: "detached" });
});

async function press(page: Page, name: string): Promise<void> {
  await page.locator(".activeRoomSurface").hover();
  await page.getByRole("button", { name, exact: true }).click();
}

function live(page: Page) {
  return expect.poll(() => liveCaptures(page), PATIENT);
}

function unended(page: Page) {
  return expect.poll(async () => (await capturedTracks(page)).filter(({ state }) => state !== "ended"), PATIENT);
}

function answerPrompts(page: Page, answers: Prompts["answers"]): Promise<void> {
  return page.evaluate((given) => void (devicePrompts.answers = given), answers);
}

function promptIsOpen(page: Page): Promise<unknown> {
  return page.waitForFunction(() => devicePrompts.waiting.length > 0);
}

/** Returns when the page has been given its tracks. */
function allow(page: Page): Promise<void> {
  return page.evaluate(async () => void (await Promise.all(devicePrompts.waiting.splice(0).map((open) => open()))));
}

function installPrompts(): void {
  const capture = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices);
  window.devicePrompts = { answers: {}, waiting: [] };
  navigator.mediaDevices.getUserMedia = (constraints) => {
    const answer = devicePrompts.answers[constraints?.audio ? "audio" : "video"];
    if (!answer) return capture(constraints);
    if (answer !== "wait") return Promise.reject(new DOMException("", answer));
    return new Promise((resolve) => devicePrompts.waiting.push(() => capture(constraints).then(resolve)));
  };
}
