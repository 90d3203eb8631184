import { mkdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright";
import { PEOPLE, SAMPLE_ROOMS } from "../../platform/messenger/sample/facts.ts";
import { BANK_SPACE_ID } from "../../platform/messenger/sample/groupScripts.ts";
import type { MessengerServer } from "../../platform/messenger/server.ts";
import type { RoomActions } from "../../shared/rooms/roomBridge.ts";

/** A profile whose application starts as a meeting room. */
export async function prepareRoomProfile(profileDir: string): Promise<string> {
  await mkdir(profileDir, { recursive: true });
  await writeFile(join(profileDir, "room-mode.json"), JSON.stringify({ active: true }));
  return profileDir;
}

/** What the page of a room's computer would ask its host. */
export function askRoom<Action extends keyof RoomActions>(
  page: Page,
  action: Action,
  input?: RoomActions[Action][0],
): Promise<RoomActions[Action][1]> {
  return page.evaluate(([name, value]) => velmoDesktop?.room.request(name, value), [action, input] as const) as Promise<
    RoomActions[Action][1]
  >;
}

/** Registers the computer as a sample room, with a click in it and the code entered by Павел. */
export async function registerRoom(server: MessengerServer, page: Page): Promise<void> {
  await page.getByRole("button", { name: "Получить код регистрации" }).click();
  await enterCode(server, page, "enroll");
  await page.getByRole("heading", { name: SAMPLE_ROOMS.baikal.name }).waitFor();
}

/** Opens the room's equipment, which Павел allows. */
export async function openEquipment(server: MessengerServer, page: Page): Promise<void> {
  await page.getByRole("button", { name: "Оборудование" }).click();
  await page.getByRole("button", { name: "Получить код для администратора" }).click();
  await enterCode(server, page, "authorize-configuration");
  await page.getByRole("button", { name: "Сохранить оборудование" }).waitFor();
}

async function enterCode(server: MessengerServer, page: Page, action: string): Promise<void> {
  const code = await page.locator(".farCode").textContent();
  const route = `POST /v1/spaces/${BANK_SPACE_ID}/rooms/${SAMPLE_ROOMS.baikal.id}/${action}`;
  await server.request(PEOPLE.pavel.id, route, { code });
  // It asks its server now, not within ten seconds.
  await askRoom(page, "ack", { id: 0 });
}
