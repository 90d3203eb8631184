import type { Page } from "playwright";
import type { Conference } from "../../client/records/conference.ts";
import type { JsonRecord } from "../../client/records/json.ts";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import type { MessengerServer } from "../../platform/messenger/server.ts";

const { olga, timur, denis } = PEOPLE;

type Person = { id: string };

export async function actIn(server: MessengerServer, person: Person, route: string, body?: JsonRecord) {
  return (await server.request<{ conference: Conference }>(person.id, route, body)).conference;
}

/** Some of a group meet, with their cameras on, and a guest who has followed the link waits at the door. */
export async function holdMeeting(server: MessengerServer, guest: Person = PEOPLE.anna): Promise<Conference> {
  const started = await actIn(server, olga, `POST /v1/conversations/${CHATS.development.id}/conference/start`);
  for (const person of [timur, denis]) await actIn(server, person, `POST /v1/conferences/${started.id}/join`);
  for (const person of [olga, timur, denis]) {
    await actIn(server, person, `PUT /v1/conferences/${started.id}/participant`, { video_enabled: true });
  }
  const link = { join_link_token: started.join_link_token };
  await actIn(server, guest, `POST /v1/conferences/${started.id}/join`, link);
  return started;
}

/** The bar hides while nobody moves. */
export async function pressInCall(page: Page, name: string | RegExp): Promise<void> {
  const control = page.locator(".callPanel").getByRole("button", { name });
  await page.locator(".callStage").hover();
  await control.click();
}
