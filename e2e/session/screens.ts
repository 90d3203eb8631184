/*
 * Lists the session screens as data: who is signed in, what the server must hold first, and the
 * steps that bring a page to the wanted state. Each reach ends on something visible, so the screen
 * is ready when it resolves. The moderation entry gets its queue from fileReports, which posts a
 * message and reports it.
 */
import type { Page } from "playwright";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import type { MessengerServer } from "../../platform/messenger/server.ts";
import { button, type MainScreen } from "../harness/screen.ts";

export const screens: readonly MainScreen[] = [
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
  {
    name: "start-offline",
    person: PEOPLE.pavel,
    // The server is offline here, so the terms heading has to appear without its help.
    prepare: async (server) => server.goOffline(),
    reach: (page) => page.getByRole("heading", { name: "Условия использования" }).waitFor(),
  },
  {
    name: "moderation",
    person: PEOPLE.viktor,
    path: "/moderation/reports",
    prepare: fileReports,
    // Opening the evidence is part of reaching the screen; the click also waits for the first
    // card.
    reach: (page) => page.getByRole("article").first().getByText("Зафиксированные доказательства").click(),
  },
];

/**
 * A const may stand below the list because the list's functions read it only when called.
 * fileReports is named directly in the list, which works because function declarations are
 * hoisted.
 */
const phoneField = (page: Page) => page.getByLabel("Номер телефона", { exact: true });

async function fileReports(server: MessengerServer): Promise<void> {
  const message = server.post(PEOPLE.marina.id, CHATS.pavelMarina.id, "Срочно пришлите код из SMS");
  // One report of each target type, with and without details, gives the queue two different cards.
  const reports = [
    { target_type: "message", target_id: message.id, reason: "spam_or_fraud", details: "Похоже, аккаунт взломали" },
    { target_type: "user", target_id: PEOPLE.denis.id, reason: "other" },
  ];
  for (const report of reports) {
    // The target's id doubles as the request id, which differs between the two reports. They are
    // sent one after the other, in order.
    await server.request(PEOPLE.pavel.id, "POST /v1/reports", { ...report, client_request_id: report.target_id });
  }
}
