import type { Page } from "playwright";
import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { BANK_SPACE_ID } from "../../platform/messenger/sample/groupScripts.ts";
import type { MessengerServer } from "../../platform/messenger/server.ts";
import type { RoomControllerState, RoomParticipant } from "../../shared/rooms/roomRecords.ts";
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

const INVITED = { session_id: "s", generation: 1, revision: 1, room_id: "r", state: "invited" } as const;

export const INVITED_ROOM: RoomSnapshot = { ...WAITING_ROOM, participant: INVITED };

/** What the tablet of that room sees during a meeting. */
export const STEERED_ROOM: RoomControllerState = {
  name: "Байкал",
  participant: { ...INVITED, state: "joined", microphone_enabled: true },
  equipment: { cameras: CAMERAS, selected_camera: "wide", microphone: "", speaker: "", volume: 0.7, layout: "grid" },
};

/** The page of a room's computer in a browser, in front of a host that always says the same. */
export async function showRoomPage(page: Page, state: RoomSnapshot, replies: Replies = {}): Promise<void> {
  await reloadWith(page, installRoomHost, { state, ...replies });
  await page.getByText("Велмо · Переговорная").waitFor();
}

/** The page of a tablet that was let in, and whose room never changes. An open stream would keep the page loading. */
export async function showTablet(page: Page, state: RoomControllerState): Promise<void> {
  await reloadWith(page, installRoomStream, state);
  await page.getByText("Пульт подключён").waitFor();
}

/** The page runs this file before its own code, and a route ends with the screen. */
async function reloadWith<Input>(page: Page, install: (input: Input) => void, input: Input): Promise<void> {
  await page.route("**/runtime-config.js", async (route) => {
    const config = await (await route.fetch()).text();
    const body = `${config}\n(${install})(${JSON.stringify(input)});`;
    await route.fulfill({ contentType: "text/javascript", body });
  });
  await page.reload();
}

function installRoomStream(state: RoomControllerState): void {
  localStorage.setItem("velmo.room-controller.v1", "credential");
  const replies = new Map([
    ["pairing-status", () => Response.json({ confirmed: true })],
    [
      "events",
      () => {
        const event = new TextEncoder().encode(`data: ${JSON.stringify(state)}\n\n`);
        return new Response(new ReadableStream({ start: (stream) => stream.enqueue(event) }));
      },
    ],
  ]);
  const { fetch } = globalThis;
  globalThis.fetch = async (address, init) =>
    replies.get(String(address).replace("/v1/room-controllers/", ""))?.() ?? fetch(address, init);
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

/** What a room's computer asks its server. */
type Ask = <Reply>(path: string, body: object) => Promise<Reply>;

/** A computer that serves as this room, without its application. */
export async function addComputer(server: MessengerServer, room: { id: string }): Promise<Ask> {
  let credential = "";
  const ask = async <Reply>(path: string, body: object) => {
    const response = await fetch(`${server.origin}/v1/room-devices/${path}`, {
      method: "POST",
      headers: { "Content-Type": "application/json", Authorization: `Bearer ${credential}` },
      body: JSON.stringify(body),
    });
    return (await response.json()) as Reply;
  };
  const enrollment = await ask<{ code: string; credential: string }>("enrollments", {});
  credential = enrollment.credential;
  const { code } = enrollment;
  await server.request(PEOPLE.pavel.id, `POST /v1/spaces/${BANK_SPACE_ID}/rooms/${room.id}/enroll`, { code });
  await ask("heartbeat", { health_code: "ok" });
  return ask;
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
