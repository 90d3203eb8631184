import type { Page } from "playwright";
import type { MessengerServer } from "../../platform/messenger/server.ts";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { button, row, type MainScreen } from "../harness/screen.ts";

const { pavel, marina, olga } = PEOPLE;

const ring = (server: MessengerServer) => server.calls.start(marina.id, pavel.id, "video");
const banner = (page: Page) => page.locator(".callStrip", { hasText: "Входящий звонок" });

export const ringingScreens: readonly MainScreen[] = [
  { name: "call-banner", person: pavel, prepare: ring, reach: (page) => banner(page).waitFor() },
  {
    name: "call-beside-another",
    person: pavel,
    // The button under "Камера" is named after what it does to the video.
    waivedRule: "label-content-name-mismatch",
    async prepare(server) {
      await ring(server);
      await server.calls.start(olga.id, pavel.id, "audio");
    },
    async reach(page) {
      await banner(page).filter({ hasText: marina.name }).click();
      await button(page, "Принять").click();
      await button(page, "Ответить").waitFor();
    },
  },
  {
    name: "call-in-corner",
    person: pavel,
    prepare: ring,
    async reach(page) {
      await banner(page).click();
      await button(page, "Принять").click();
      await button(page, "Выйти").first().waitFor();
      // A phone has no corner for a call.
      if (await page.locator(".alphaShell-phone").isVisible()) return;
      await row(page, CHATS.launch.title).click();
      await page.locator(".activeRoomSurfaceMini").waitFor();
      await page.locator("[data-message-id]").last().waitFor();
    },
  },
];
