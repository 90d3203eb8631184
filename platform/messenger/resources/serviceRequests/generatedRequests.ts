import { addUser } from "../../accounts/users.ts";
import { seatIn } from "../../chats/membership.ts";
import { storeMessage } from "../../chats/posting.ts";
import type { Organisation, StoredSpace } from "../../organisation.ts";
import { PEOPLE, sampleId } from "../../sample/facts.ts";
import { NEW_QUEUE } from "../clientService/storedQueue.ts";
import { addServiceChat, noteMessage } from "./serviceCourse.ts";

const MINUTE = 60_000;

export const GENERATED_QUEUE = { id: sampleId("generated queue"), title: "Обращения" };

/** The chat of this client, counted from the newest. */
export function generatedRequest(index: number): { id: string; title: string } {
  return { id: sampleId(`generated request ${index}`), title: `Клиент ${index + 1}` };
}

/** A space in which Павел and Марина answer so many clients, in one queue. */
export function generateRequests(organisation: Organisation, count: number, now: number): void {
  const line = { ...GENERATED_QUEUE, conversationIds: [], queue: { ...NEW_QUEUE, sla_first_response_minutes: 60_000 } };
  const space: StoredSpace = {
    id: sampleId("generated service space"),
    title: "Сервис",
    description: "",
    photoVersion: 0,
    ownerId: PEOPLE.pavel.id,
    createdAt: now,
    roles: new Map([
      [PEOPLE.pavel.id, "owner"],
      [PEOPLE.marina.id, "admin"],
    ]),
    folders: [line],
  };
  organisation.spaces.set(space.id, space);
  for (let index = count - 1; index >= 0; index--) {
    const { id, title } = generatedRequest(index);
    const client = addUser(organisation, { isGuest: true, firstName: title });
    const createdAt = now - (index + 2) * MINUTE;
    const chat = addServiceChat(organisation, { id, client, space, line, createdAt });
    const seat = seatIn(organisation, id, client.id);
    noteMessage(organisation, chat, storeMessage(organisation, seat, { body: `Вопрос ${index + 1}`, createdAt }));
  }
}
