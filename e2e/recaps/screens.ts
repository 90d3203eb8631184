import type { Page } from "playwright";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { button, type MainScreen, showChat } from "../harness/screen.ts";

async function openRecap(page: Page) {
  await showChat(page, CHATS.pilot.title);
  await button(page, "Открыть расшифровку").click();
  await page.locator(".recapNotes").waitFor();
}

export const screens: readonly MainScreen[] = [
  {
    name: "card",
    person: PEOPLE.pavel,
    async reach(page) {
      await showChat(page, CHATS.pilot.title);
      await page.locator(".recapChatCard").waitFor();
    },
  },
  { name: "notes", person: PEOPLE.pavel, reach: openRecap },
  {
    name: "transcript",
    person: PEOPLE.pavel,
    async reach(page) {
      await openRecap(page);
      await button(page, /^Источник: Тираж/).click();
      await page.locator(".turn:focus").waitFor();
      await button(page, /^Видео$/).click();
      await page.locator(".recapVideo video").waitFor();
    },
  },
];
