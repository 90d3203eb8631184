/*
 * Describes the states of the call panel as screens, each with a server-side prepare step, a reach
 * step in the page, or both. ring and gather build the call on the server before the page is used,
 * and answer then joins it and waits until enough pictures are drawn. The waits keep a screen from
 * counting as reached while its videos are still blank.
 */
import type { Page } from "playwright";
import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import type { MessengerServer } from "../../platform/messenger/server.ts";
import { button, type MainScreen, showChat } from "../harness/screen.ts";
import { answerRingingCall, openRingingCall } from "./panelPage.ts";

const { pavel, marina, timur, aliya, sergey } = PEOPLE;

// The button under "Камера" is named after what it does to the video.
const waivedRule = "label-content-name-mismatch";

const ring = (server: MessengerServer) => server.calls.start(marina.id, pavel.id, "video");

/** Four people talk already, and Павел is the fifth to be asked in. */
async function gather(server: MessengerServer) {
  // The first two must be talking before marina invites the rest. aliya and sergey then answer,
  // which makes four, and pavel's invitation is left ringing for the page to take.
  await server.calls.start(marina.id, timur.id, "video");
  await server.calls.answer(timur.id);
  await server.calls.invite(marina.id, [aliya.id, sergey.id, pavel.id]);
  await server.calls.answer(aliya.id);
  await server.calls.answer(sergey.id, { video: false });
  await server.calls.setMedia(sergey.id, { microphoneMuted: true });
}

/**
 * The count of people appears as one digit, so this wait suits calls of up to nine.
 */
async function answer(page: Page, pictures: number) {
  await answerRingingCall(page);
  await page.getByText(/^\d в звонке$/).waitFor();
  await picturesShown(page, pictures);
}

/**
 * Counts the videos that have a frame to show. The count is a minimum, so more pictures also pass,
 * and 0 passes at once, as the audio call needs.
 */
async function picturesShown(page: Page, count: number) {
  await page.waitForFunction((wanted) => {
    const videos = [...document.querySelectorAll<HTMLVideoElement>(".callPanel video")];
    return videos.filter(({ readyState, HAVE_CURRENT_DATA }) => readyState >= HAVE_CURRENT_DATA).length >= wanted;
  }, count);
  // A pointer on the header keeps the controls from fading.
  await page.locator(".callTitle").hover();
}

export const panelScreens: readonly MainScreen[] = [
  { name: "call-incoming", person: pavel, prepare: ring, reach: openRingingCall },
  {
    name: "call-outgoing",
    waivedRule,
    person: pavel,
    // Nothing is prepared on the server: pavel places this call himself from the chat, and the
    // microphone button shows that the panel is up.
    async reach(page) {
      await showChat(page, marina.name);
      await button(page, "Начать аудиозвонок").click();
      await button(page, "Выключить микрофон").waitFor();
    },
  },
  {
    name: "call-gallery",
    waivedRule,
    needsOwnMedia: true,
    person: pavel,
    prepare: gather,
    reach: (page) => answer(page, 3),
  },
  {
    name: "call-pinned",
    waivedRule,
    needsOwnMedia: true,
    person: pavel,
    prepare: ring,
    async reach(page) {
      await answer(page, 2);
      await button(page, `Закрепить: ${marina.name}`).click();
      // Counted again after pinning, so the menu opens over pictures that are drawn in the new
      // layout.
      await picturesShown(page, 2);
      await button(page, "Ещё").click();
      await page.getByText("Вид комнаты").click();
    },
  },
  {
    name: "call-shared-screen",
    waivedRule,
    needsOwnMedia: true,
    person: pavel,
    async prepare(server) {
      await gather(server);
      await server.calls.shareScreen(aliya.id, true);
    },
    async reach(page) {
      await answer(page, 1);
      // videoWidth is 0 until the size of the shared picture is known, and 0 keeps the wait going.
      await page.waitForFunction(() => document.querySelector<HTMLVideoElement>(".shareFrame > video")?.videoWidth);
      await picturesShown(page, 3);
    },
  },
  {
    name: "call-invitation",
    waivedRule,
    person: pavel,
    prepare: (server) => server.calls.start(marina.id, pavel.id, "audio"),
    async reach(page) {
      await answer(page, 0);
      await button(page, "Добавить участника").click();
      await page.getByRole("checkbox").first().check();
    },
  },
  {
    name: "call-unreachable",
    waivedRule,
    needsOwnMedia: true,
    person: pavel,
    async prepare(server) {
      // Set before the ring, so that the join made by answering is already refused. The page then
      // waits for the alert and not for the count of people, as answer() would.
      server.media.refuseJoins();
      await ring(server);
    },
    async reach(page) {
      await answerRingingCall(page, "Только аудио");
      await page.locator(".callPanel").getByRole("alert").waitFor();
    },
  },
];
