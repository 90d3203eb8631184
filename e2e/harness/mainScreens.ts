import type { Page } from "playwright";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import type { Person } from "./browser.ts";

/** A screen and the way to it from a freshly opened page, at any width. */
export interface MainScreen {
  name: string;
  person: Person | null;
  path?: string;
  reach(page: Page): Promise<unknown>;
}

/** What `npm run screens` photographs and the accessibility check reads. */
export const MAIN_SCREENS: readonly MainScreen[] = [
  { name: "sign-in", person: null, reach: (page) => phoneField(page).waitFor() },
  {
    name: "sign-in-code",
    person: null,
    async reach(page) {
      await phoneField(page).fill(PEOPLE.pavel.phone);
      await button(page, "Получить код").click();
      await page.getByLabel("Код подтверждения", { exact: true }).waitFor();
    },
  },
  { name: "chat-list", person: PEOPLE.pavel, reach: (page) => row(page, CHATS.launch.title).waitFor() },
  {
    name: "group",
    person: PEOPLE.pavel,
    async reach(page) {
      await showChat(page, CHATS.launch.title);
      await page.locator(".composerRichInput").click();
      await page.keyboard.insertText("Соберу к 14:30, цифры пилота уже есть у Веры");
    },
  },
  { name: "assistant", person: PEOPLE.pavel, reach: (page) => showChat(page, CHATS.assistant.title) },
  {
    name: "message-menu",
    person: PEOPLE.pavel,
    async reach(page) {
      await showChat(page, CHATS.pavelMarina.title);
      await page.locator("[data-message-id] .bubble").last().click({ button: "right" });
      await page.getByRole("menu").waitFor();
    },
  },
  {
    name: "search",
    person: PEOPLE.pavel,
    async reach(page) {
      await row(page, CHATS.launch.title).waitFor();
      await page.getByRole("searchbox").fill("пилот");
      await page.getByRole("region", { name: "Сообщения" }).getByRole("button").first().waitFor();
    },
  },
];

/** Waits until nothing loads or moves any more. */
export async function settle(page: Page): Promise<void> {
  await page.waitForLoadState("networkidle");
  await page.evaluate(async () => {
    await document.fonts.ready;
    const ending = document.getAnimations().filter(({ effect }) => effect?.getTiming().iterations !== Infinity);
    await Promise.allSettled(ending.map(({ finished }) => finished));
  });
}

const phoneField = (page: Page) => page.getByLabel("Номер телефона", { exact: true });
const button = (page: Page, name: string | RegExp) => page.getByRole("button", { name });
const row = (page: Page, title: string) => page.locator(".chatRowHead", { hasText: title });

async function showChat(page: Page, title: string): Promise<void> {
  await row(page, title).click();
  await page.locator("[data-message-id]").last().waitFor();
  await page.locator(".composerRichInput").waitFor();
}
