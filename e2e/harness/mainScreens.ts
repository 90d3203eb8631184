import type { Page } from "playwright";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import type { MessengerServer } from "../../platform/messenger/server.ts";
import type { Person } from "./browser.ts";

/** A screen and the way to it from a freshly opened page, at any width. */
export interface MainScreen {
  name: string;
  person: Person | null;
  path?: string;
  /** What has to have happened on the server before the page opens. */
  prepare?(server: MessengerServer): Promise<unknown>;
  reach(page: Page): Promise<unknown>;
  /** An accessibility rule that this screen breaks on purpose. */
  waivedRule?: string;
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
  {
    name: "sign-in-qr",
    person: null,
    async reach(page) {
      await button(page, "Войти по QR-коду").click();
      await button(page, "Показать QR-код").click();
      await page.getByAltText("QR-код для подключения устройства").waitFor();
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
  { name: "contact", person: PEOPLE.pavel, reach: showContact },
  {
    name: "report",
    person: PEOPLE.pavel,
    async reach(page) {
      await showContact(page);
      await button(page, "Другие действия с контактом").click();
      await page.getByRole("menuitem", { name: "Пожаловаться" }).click();
      await button(page, "Отправить жалобу").waitFor();
    },
  },
  {
    name: "moderation",
    person: PEOPLE.viktor,
    path: "/moderation/reports",
    prepare: fileReports,
    reach: (page) => page.getByRole("article").first().getByText("Зафиксированные доказательства").click(),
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

async function showContact(page: Page): Promise<void> {
  await showChat(page, CHATS.pavelMarina.title);
  await button(page, `Открыть данные: ${PEOPLE.marina.name}`).click();
  await page.getByRole("region", { name: "Общие группы" }).getByRole("button").first().waitFor();
}

async function fileReports(server: MessengerServer): Promise<void> {
  const message = server.post(PEOPLE.marina.id, CHATS.pavelMarina.id, "Срочно пришлите код из SMS");
  const reports = [
    { target_type: "message", target_id: message.id, reason: "spam_or_fraud", details: "Похоже, аккаунт взломали" },
    { target_type: "user", target_id: PEOPLE.denis.id, reason: "other" },
  ];
  for (const report of reports) {
    await server.request(PEOPLE.pavel.id, "POST /v1/reports", { ...report, client_request_id: report.target_id });
  }
}
