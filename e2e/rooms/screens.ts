import type { Conference } from "../../client/records/conference.ts";
import { PEOPLE, SAMPLE_CONFERENCE_LINK, SAMPLE_ROOMS } from "../../platform/messenger/sample/facts.ts";
import type { MessengerServer } from "../../platform/messenger/server.ts";
import { button, type MainScreen } from "../harness/screen.ts";
import {
  addComputer,
  INVITED_ROOM,
  joinMeeting,
  showRoomPage,
  showSpaceRooms,
  showTablet,
  STEERED_ROOM,
  WAITING_ROOM,
} from "./roomPages.ts";

const { pavel } = PEOPLE;
const { baikal } = SAMPLE_ROOMS;

const room = { person: null, alwaysDark: true } as const;

/** A room waits at the door of the meeting that the sample link leads to. */
async function askToJoinMeeting(server: MessengerServer) {
  const computer = await addComputer(server, baikal);
  const { conference } = await server.request<{ conference: Conference }>(
    pavel.id,
    `GET /v1/conference-links/${SAMPLE_CONFERENCE_LINK}`,
  );
  await server.request(pavel.id, `POST /v1/conferences/${conference.id}/join`);
  await computer("request", { target: conference.id });
}

/** By the address of the server: pictures are taken side by side. */
const meetings = new Map<string, Awaited<ReturnType<typeof joinMeeting>>>();

export const screens: readonly MainScreen[] = [
  {
    name: "space-rooms",
    person: pavel,
    prepare: (server) => addComputer(server, baikal),
    async reach(page) {
      await showSpaceRooms(page, baikal.name);
      await button(page, "Отозвать регистрацию ПК").click();
    },
  },
  {
    name: "conference-rooms",
    person: pavel,
    path: `/conference/${SAMPLE_CONFERENCE_LINK}`,
    prepare: askToJoinMeeting,
    async reach(page) {
      await button(page, /Войти в веб-версии/).click();
      await button(page, "Разрешить подключение").waitFor();
      await button(page, "Добавить переговорную").click();
    },
  },
  { ...room, name: "room-waiting", reach: (page) => showRoomPage(page, WAITING_ROOM) },
  { ...room, name: "room-invited", reach: (page) => showRoomPage(page, INVITED_ROOM) },
  {
    ...room,
    name: "room-meeting",
    needsOwnMedia: true,
    async prepare(server) {
      meetings.set(server.origin, await joinMeeting(server, await addComputer(server, baikal), baikal));
    },
    async reach(page) {
      const { participant, media } = meetings.get(new URL(page.url()).origin) ?? {};
      const replies = { "media-token": media, observe: null };
      await showRoomPage(page, { ...WAITING_ROOM, accepted: true, participant }, replies);
      await page.locator(".roomGallery video").nth(2).waitFor();
    },
  },
  { ...room, name: "room-remote", path: "/room-controller", reach: (page) => showTablet(page, STEERED_ROOM) },
  {
    ...room,
    name: "room-equipment",
    async reach(page) {
      await showRoomPage(page, WAITING_ROOM, {
        configure: { id: "1", code: "PQ7M-4TXA" },
        "configuration-status": { approved: true },
      });
      await button(page, "Оборудование").click();
      await button(page, "Получить код для администратора").click();
    },
  },
  {
    ...room,
    name: "room-remote-pairing",
    path: "/room-controller",
    reach: (page) => button(page, "Связать").waitFor(),
  },
];
