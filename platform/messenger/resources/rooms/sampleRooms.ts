import type { Messenger } from "../../messenger.ts";
import { SAMPLE_ROOMS } from "../../sample/facts.ts";
import { BANK_SPACE_ID } from "../../sample/groupScripts.ts";
import { newRoom } from "./spaceRooms.ts";
import { storedRooms } from "./storedRoom.ts";

/** The meeting rooms of the bank, none of which has its computer yet. */
export function sampleRooms(messenger: Messenger): void {
  const rooms = storedRooms(messenger);
  if (rooms.size > 0 || !messenger.organisation.spaces.has(BANK_SPACE_ID)) return;
  for (const { id, name } of Object.values(SAMPLE_ROOMS)) rooms.set(id, newRoom({ id, name, spaceId: BANK_SPACE_ID }));
}
