import type { Page } from "playwright";
import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { button, type MainScreen } from "../harness/screen.ts";

export const screens: readonly MainScreen[] = [
  // "Править" and the status row are named by what they do, not by the words that they show.
  { name: "profile", person: PEOPLE.pavel, reach: showProfile, waivedRule: "label-content-name-mismatch" },
  { name: "appearance", person: PEOPLE.pavel, reach: (page) => showSettings(page, "Оформление") },
  {
    name: "devices",
    person: PEOPLE.pavel,
    prepare: async (server) => server.mintSession(PEOPLE.pavel.id),
    async reach(page) {
      await showSettings(page, "Устройства");
      await button(page, "Подключить устройство по QR").waitFor();
    },
  },
  {
    name: "status",
    person: PEOPLE.pavel,
    async reach(page) {
      await showProfile(page);
      await button(page, /^Изменить статус/).click();
      await page.getByRole("radio", { name: "Отошёл" }).click();
      await page.getByLabel("Текст статуса").fill("На правлении, отвечу после 16:00");
    },
  },
];

async function showProfile(page: Page): Promise<void> {
  await button(page, "Открыть профиль")
    .or(page.getByRole("tab", { name: "Профиль" }))
    .click();
  await button(page, /^Изменить статус/).waitFor();
}

async function showSettings(page: Page, title: string): Promise<void> {
  await showProfile(page);
  await page.getByRole("navigation", { name: "Настройки профиля" }).getByRole("button", { name: title }).click();
}
