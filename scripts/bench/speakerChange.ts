/*
 * Compares the main thread's work for a change of speaker in two conferences that differ in size
 * but show equally many tiles. Each conference is filled through the server first, and then Павел
 * enters it in a window of his own, which yields the page and the identities that may speak. Only
 * after both rooms have settled do the samplers make people speak through the media server and
 * meter the page.
 */
import assert from "node:assert/strict";
import { setTimeout as sleep } from "node:timers/promises";
import type { Page } from "playwright";
import type { Conference } from "../../client/records/conference.ts";
import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { generatedChat } from "../../platform/messenger/sample/generated.ts";
import type { MessengerServer } from "../../platform/messenger/server.ts";
import { createWorkMeter } from "./mainThread.ts";
import { takeTurns, type Figure, type Stage } from "./measurement.ts";
import { openWorkplace } from "./workplace.ts";

const SIZES = [100, 10];
const TILES = 9;
/** A report of who speaks, and the one that they have stopped. */
const LINGER_MS = 1500;
const SETTLING_MS = 8000;

/** The main thread's work for one change of speaker among the pictures on screen, in a large conference and a small one. */
export async function measureSpeakerChange(stage: Stage): Promise<Figure> {
  await using workplace = await openWorkplace(stage, { chats: 50, histories: [5, 5], crowds: SIZES });
  const { server } = workplace;
  // The policy only watches, or it would let in the pictures little by little.
  server.settings.callReliability = { ...server.settings.callReliability, mode: "observe" };
  const rooms: Room[] = [];
  // The indexes 0 and 1 name both the chat and its size. The large room comes first, and the
  // destructuring below relies on that order.
  for (const chat of SIZES.keys()) {
    await gather(server, generatedChat(chat).id);
    const { page } = await workplace.newWindow();
    rooms.push(await enter(page, server));
  }
  await sleep(SETTLING_MS);

  const sampler = async ({ page, speakers }: Room) => {
    const meter = await createWorkMeter(page);
    return async (round: number) => {
      // Speakers take turns, so that each round brings a change. With eight of them, round 9 picks
      // index 1, after index 0 in round 8.
      const speaker = speakers[round % speakers.length] ?? "";
      const { ms } = await meter(() => server.media.speak(speaker), LINGER_MS);
      return ms;
    };
  };
  const [large, small] = rooms;
  assert(large && small);
  const samplers = { value: await sampler(large), floor: await sampler(small) };
  const figure = await takeTurns(samplers, { warmUp: 3, counted: 21 });
  return { ...figure, note: `${SIZES.join(" participants beside ")}; both show ${TILES}` };
}

interface Room {
  page: Page;
  /** Those on screen, by identity. */
  speakers: string[];
}

/** Everybody but Павел comes, with the camera on and the microphone off, as in any large meeting. */
async function gather(server: MessengerServer, chatId: string): Promise<void> {
  const { marina, pavel } = PEOPLE;
  const start = `POST /v1/conversations/${chatId}/conference/start`;
  const { conference } = await server.request<{ conference: Conference }>(marina.id, start);
  for (const { user_id } of conference.participants ?? []) {
    // Павел is left out because he has to come in through the page that is measured.
    if (user_id === pavel.id) continue;
    await server.request(user_id, `POST /v1/conferences/${conference.id}/join`, {
      video_enabled: true,
      microphone_muted: true,
    });
  }
  // Марина started the conference, so her camera is turned on by a separate request.
  await server.request(marina.id, `PUT /v1/conferences/${conference.id}/participant`, { video_enabled: true });
}

async function enter(page: Page, server: MessengerServer): Promise<Room> {
  // An init script runs before the page's own scripts, so the density is already stored when they
  // first read it.
  await page.addInitScript((tiles) => localStorage.setItem("velmo.call.gallery-density", tiles), String(TILES));
  await page.goto("/");
  await page.locator(".invitationBanner").getByRole("button", { name: "Войти", exact: true }).click();
  const shown = page.locator(".callPanel [data-participant-identity]");
  // Indexes start at zero, so this waits for the ninth tile.
  await shown.nth(TILES - 1).waitFor();
  // A video element can exist before it has a picture; a current time above zero shows that it
  // plays. Eight are expected, one for each tile but Павел's own.
  await page.waitForFunction(
    (pictures) => [...document.querySelectorAll("video")].filter((video) => video.currentTime > 0).length === pictures,
    TILES - 1,
    { polling: 100 },
  );

  const identities = await shown.evaluateAll((tiles) =>
    tiles.map((tile) => (tile as HTMLElement).dataset.participantIdentity ?? ""),
  );
  // Identities begin with the user's id, so the prefix finds his tile whatever follows it.
  const speakers = identities.filter((identity) => !identity.startsWith(PEOPLE.pavel.id));
  assert.equal(speakers.length, TILES - 1);
  const watching = (await server.media.members(PEOPLE.pavel.id)).map(({ subscriptions }) =>
    subscriptions.filter(({ source }) => source === "camera"),
  );
  // At most eight cameras may be received. More would add work for pictures that nobody sees, and
  // the large room would no longer be comparable with the small one.
  for (const cameras of watching) assert(cameras.length < TILES, "A camera is received that is not on screen");
  return { page, speakers };
}
