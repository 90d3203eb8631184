import type { Locator, Page } from "playwright";
import { expect } from "vitest";
import { CHATS, PEOPLE, SAMPLE_ROOMS } from "../../platform/messenger/sample/facts.ts";
import { photo } from "../attaching/attachingPage.ts";
import { showAgentsTab } from "../agents/agentPages.ts";
import { payment, showBilling } from "../billing/billingPages.ts";
import { showPageOf } from "../contact/contactPages.ts";
import { showContactCentre } from "../contactCentre/centrePages.ts";
import { showGroupPage } from "../groups/groupPages.ts";
import { openChat } from "../harness/chatPage.ts";
import { test } from "../harness/fixtures.ts";
import { openMeeting, openPlanner } from "../planning/plannerPage.ts";
import { showSpaceRooms } from "../rooms/roomPages.ts";
import { chooseFromMenu, showSpacePage } from "../spaces/spacePages.ts";
import { entries, section, showTelephony } from "../telephony/telephonyPages.ts";

interface Form {
  show(page: Page): Promise<unknown>;
  field(page: Page): Locator;
}

const press = (name: string) => (page: Page) => page.getByRole("button", { name, exact: true }).click();

const FORMS: Record<string, Form> = {
  agent: {
    show: (page) => showAgentsTab(page).then(() => press("Создать ИИ-агента")(page)),
    field: (page) => page.getByLabel("Название", { exact: true }),
  },
  queue: {
    show: (page) => showContactCentre(page).then(() => press("Создать очередь")(page)),
    field: (page) =>
      page.getByRole("form", { name: "Новая клиентская очередь" }).getByLabel("Название", { exact: true }),
  },
  plan: { show: openPlanner, field: (page) => page.getByLabel("Название") },
};

test("a form waits for whoever looks into a chat, and is a fresh one after “Отмена”", async ({ openPerson }) => {
  const { page } = await openPerson(PEOPLE.pavel);
  for (const [name, { show, field }] of Object.entries(FORMS)) {
    await show(page);
    await field(page).fill("Не дописано");
    await page.locator(".railItem", { hasText: "Чаты" }).click();
    await openChat(page, CHATS.pavelMarina.title);

    await show(page);
    expect(await field(page).inputValue(), name).toBe("Не дописано");
    await press("Отмена")(page);
    await show(page);
    expect(await field(page).inputValue(), name).toBe("");
  }
});

const SAVES: Record<string, Form> = {
  "PUT /v1/contacts/book/:user": {
    show: async (page) => {
      await showPageOf(page, PEOPLE.marina.name);
      await press("О контакте")(page);
      await press("Редактировать")(page);
    },
    field: (page) => page.getByRole("dialog").getByLabel("Имя", { exact: true }),
  },
  "PATCH /v1/spaces/:id/billing": {
    show: (page) => showBilling(page).then(() => press("Изменить")(page)),
    field: (page) => page.getByLabel("Название компании"),
  },
  "PATCH /v1/spaces/:id/telephony/sip-accounts/:account": {
    show: async (page) => {
      await showTelephony(page);
      await entries(page, "SIP-аккаунты").first().getByRole("button", { name: "Изменить" }).click();
    },
    field: (page) => section(page, "Изменить SIP-аккаунт").getByLabel("Метка"),
  },
  // Last, because the new folder opens.
  "POST /v1/folders": {
    show: (page) => chooseFromMenu(page, "Создать пространство или папку", "Новая папка"),
    field: (page) => page.getByRole("dialog").getByLabel("Название"),
  },
};

test("a form that closes with its save takes nothing more meanwhile", async ({ openPerson, server }) => {
  const { page } = await openPerson(PEOPLE.pavel);
  for (const [route, { show, field }] of Object.entries(SAVES)) {
    await show(page);
    await field(page).fill("Дописано");
    const saving = server.faults.hold(route);
    await field(page).press("Enter");
    await saving.next();
    expect(await field(page).isEditable(), route).toBe(false);
    saving.remove();
    await field(page).waitFor({ state: "detached" });
  }
});

const PHOTOS: Record<string, Form> = {
  "PUT /v1/conversations/:id/photo": {
    show: (page) => showGroupPage(page, CHATS.launch.title),
    field: (page) => page.getByLabel("Название группы"),
  },
  "PUT /v1/spaces/:id/photo": {
    show: showSpacePage,
    field: (page) => page.getByLabel("Название пространства"),
  },
};

test("a title takes every letter while a photo is on its way", async ({ openPerson, server }) => {
  const { page } = await openPerson(PEOPLE.pavel);
  for (const [route, { show, field }] of Object.entries(PHOTOS)) {
    await show(page);
    await press("Редактировать")(page);
    const upload = server.faults.hold(route);
    await page.locator("input[type=file]").setInputFiles(photo("лого.jpg"));
    await upload.next();
    await field(page).selectText();
    await page.keyboard.type("Новое имя");
    expect(await field(page).inputValue(), route).toBe("Новое имя");
    upload.remove();
    await press("Сохранить")(page);
    await page.getByRole("heading", { name: "Новое имя" }).first().waitFor();
  }
});

async function showSettings(page: Page, title: string) {
  await press("Открыть профиль")(page);
  await page.getByRole("navigation", { name: "Настройки профиля" }).getByText(title).click();
}

const CHANGES: Record<string, (page: Page) => Promise<unknown>> = {
  "PUT /v1/spaces/:id/bridges/:bridge/photo": async (page) => {
    await showContactCentre(page);
    await chooseFromMenu(page, "Действия подключения Сайт банка", "Редактировать");
    await page.locator(".webChatLogo input").setInputFiles(photo("лого.jpg"));
  },
  "POST /v1/conferences/:id/cancel": async (page) => {
    await openMeeting(page, "Планёрка запуска");
    await press("Отменить встречу")(page);
    await press("Да, отменить")(page);
  },
  "DELETE /v1/auth/devices/:id/sessions": async (page) => {
    await showSettings(page, "Устройства");
    await press("Отключить")(page);
    await page.getByRole("alertdialog").getByText("Отключить", { exact: true }).click();
  },
  "DELETE /v1/profile/me/oauth-connections/:id": async (page) => {
    await showSettings(page, "Подключённые аккаунты");
    await page.getByRole("button", { name: "Рабочий календарь" }).click();
    await press("Отключить везде")(page);
    await page.getByRole("alertdialog").getByText("Отключить", { exact: true }).click();
  },
  "POST /v1/spaces/:id/billing/token-topups/wire-invoice": async (page) => {
    await showBilling(page);
    await payment(page, "Покупка токенов").getByRole("button", { name: "Счет" }).click();
  },
  "PATCH /v1/spaces/:id/groups/:group/members/:user": async (page) => {
    await showSpacePage(page, "Группы");
    await chooseFromMenu(page, `Действия группы ${CHATS.launch.title}`, "Админы группы");
    await page.getByRole("button", { name: "Назначить админом" }).first().click();
    await press("Закрыть")(page);
  },
  "POST /v1/spaces/:id/rooms/:room/disable": async (page) => {
    await showSpaceRooms(page, SAMPLE_ROOMS.baikal.name);
    await press("Отключить комнату")(page);
    await press("Отключить")(page);
  },
};

test("whoever leaves a page before a change is refused hears of it", async ({ openPerson, server }) => {
  // The other device of the list.
  server.mintSession(PEOPLE.pavel.id);
  const { page } = await openPerson(PEOPLE.pavel);
  for (const [route, change] of Object.entries(CHANGES)) {
    const answer = server.faults.hold(route);
    server.faults.refuse(route, { times: 1 });
    await change(page);
    await answer.next();
    await page.locator(".railItem", { hasText: "Чаты" }).click();
    await openChat(page, CHATS.pavelMarina.title);
    answer.remove();
    const told = page.getByRole("alert").filter({ hasText: /недоступен|Не удалось сохранить|Действие не выполнено/ });
    await told.getByRole("button").click();
    await told.waitFor({ state: "detached" });
  }
});
