import type { Page } from "playwright";
import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { BANK_SPACE_ID } from "../../platform/messenger/sample/groupScripts.ts";
import type { MessengerServer } from "../../platform/messenger/server.ts";
import type { RoomController, RoomParticipant } from "../../shared/rooms/roomRecords.ts";
import { holdMeeting } from "../conferences/meetingPage.ts";
import { chooseFromMenu, showSpacePage } from "../spaces/spacePages.ts";
import type { RoomActions, RoomSnapshot } from "../../shared/rooms/roomBridge.ts";

type Replies = { [Action in keyof RoomActions]?: RoomActions[Action][1] };

const CAMERAS = [
  { id: "wide", name: "Общий план", kind: "usb" as const, deviceId: "1", audioDelayMs: 0 },
  { id: "board", name: "У доски", kind: "rtsp" as const, audioDelayMs: 240 },
];

export const WAITING_ROOM: RoomSnapshot = {
  name: "Байкал",
  enrolled: true,
  online: true,
  accepted: false,
  mediaAvailable: true,
  captureEpoch: 1,
  commands: [],
  config: {
    sources: CAMERAS,
    selectedCamera: "wide",
    microphoneId: "",
    speakerId: "",
    displayId: "",
    volume: 0.7,
    layout: "grid",
  },
};

export const INVITED_ROOM: RoomSnapshot = {
  ...WAITING_ROOM,
  participant: { session_id: "s", generation: 1, revision: 1, room_id: "r", state: "invited" },
};

/** The page of a room's computer in a browser, in front of a host that always says the same. */
export async function showRoomPage(page: Page, state: RoomSnapshot, replies: Replies = {}): Promise<void> {
  // The page runs this file before its own code, and a route ends with the screen.
  await page.route("**/runtime-config.js", async (route) => {
    const config = await (await route.fetch()).text();
    const body = `${config}\n(${installRoomHost})(${JSON.stringify({ state, ...replies })});`;
    await route.fulfill({ contentType: "text/javascript", body });
  });
  await page.reload();
  await page.getByText("Велмо · Переговорная").waitFor();
}

function installRoomHost(known: Record<string, unknown>): void {
  const room = {
    active: true,
    async request(action: string) {
      if (action in known) return known[action];
      throw new Error("room_unavailable");
    },
  };
  const bridge = { publicAppUrl: "https://velmo.example", getState: async () => null, subscribe: () => () => {}, room };
  Object.assign(globalThis, { velmoDesktop: bridge });
}

/** The rooms of the bank, with this one opened. */
export async function showSpaceRooms(page: Page, room: string): Promise<void> {
  await showSpacePage(page);
  await chooseFromMenu(page, "Дополнительные действия", "Переговорные");
  await page.locator("summary", { hasText: room }).click();
}

/** What a room's computer or tablet asks the server. Without a body it reads. */
type Ask = <Reply>(path: string, body?: object) => Promise<Reply>;

function asker(server: MessengerServer, family: string, credential = ""): Ask {
  return async <Reply>(path: string, body?: object) => {
    const response = await fetch(`${server.origin}/v1/${family}/${path}`, {
      method: body ? "POST" : "GET",
      headers: { "Content-Type": "application/json", Authorization: `Bearer ${credential}` },
      body: body && JSON.stringify(body),
    });
    return (await response.json()) as Reply;
  };
}

/** A computer that serves as this room, without its application. */
export async function addComputer(server: MessengerServer, room: { id: string }): Promise<Ask> {
  const newcomer = asker(server, "room-devices");
  const { code, credential } = await newcomer<{ code: string; credential: string }>("enrollments", {});
  await server.request(PEOPLE.pavel.id, `POST /v1/spaces/${BANK_SPACE_ID}/rooms/${room.id}/enroll`, { code });
  const ask = asker(server, "room-devices", credential);
  await ask("heartbeat", { health_code: "ok" });
  return ask;
}

/** A tablet that was let in. Gives its credential. */
export async function addTablet(server: MessengerServer, computer: Ask): Promise<string> {
  const { code } = await computer<{ code: string }>("pairing", {});
  const tablet = { code, name: "Планшет переговорной" };
  const { credential } = await asker(server, "room-controllers")<{ credential: string }>("pair", tablet);
  const { controllers } = await computer<{ controllers: RoomController[] }>("controllers");
  for (const { id } of controllers) await computer("controllers", { id });
  return credential;
}

/** The room takes part in a meeting where some have their cameras on. */
export async function joinMeeting(server: MessengerServer, computer: Ask, room: { id: string }) {
  const { active_session_id: session } = await holdMeeting(server);
  const invitation = { room_id: room.id, action: "invite" };
  await server.request(PEOPLE.olga.id, `POST /v1/conference-sessions/${session}/rooms`, invitation);
  const { participant: invited } = await computer<{ participant: RoomParticipant }>("heartbeat", { health_code: "ok" });
  const acceptance = { ...invited, action: "accept", microphone_enabled: true, camera_enabled: false };
  const { participant } = await computer<{ participant: RoomParticipant }>("mutations", acceptance);
  return { participant, media: await computer<{ url: string; token: string }>("media", participant) };
}
