import { mkdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { PEOPLE, SAMPLE_ROOMS } from "../../platform/messenger/sample/facts.ts";
import { BANK_SPACE_ID } from "../../platform/messenger/sample/groupScripts.ts";
import type { MessengerServer } from "../../platform/messenger/server.ts";
import type { RoomActions } from "../../shared/rooms/roomBridge.ts";
import type { DesktopWindow } from "./desktop.ts";

/** A profile whose application starts as a meeting room. */
export async function prepareRoomProfile(profileDir: string): Promise<string> {
  await mkdir(profileDir, { recursive: true });
  await writeFile(join(profileDir, "room-mode.json"), JSON.stringify({ active: true }));
  return profileDir;
}

/** What the page of a room's computer would ask its host. */
export function askRoom<Action extends keyof RoomActions>(
  { page }: DesktopWindow,
  action: Action,
  input?: RoomActions[Action][0],
): Promise<RoomActions[Action][1]> {
  return page.evaluate(([name, value]) => velmoDesktop?.room.request(name, value), [action, input] as const) as Promise<
    RoomActions[Action][1]
  >;
}

/** Павел enters the code that the room's computer shows. */
export function registerRoom(server: MessengerServer, code: string, { id } = SAMPLE_ROOMS.baikal): Promise<unknown> {
  return server.request(PEOPLE.pavel.id, `POST /v1/spaces/${BANK_SPACE_ID}/rooms/${id}/enroll`, { code });
}
