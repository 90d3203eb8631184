import type { Locator, Page } from "playwright";
import { expect } from "vitest";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { showAgentsTab } from "../agents/agentPages.ts";
import { showContactCentre } from "../contactCentre/centrePages.ts";
import { openChat } from "../harness/chatPage.ts";
import { test } from "../harness/fixtures.ts";
import { openPlanner } from "../planning/plannerPage.ts";

interface Form {
  show(page: Page): Promise<unknown>;
  /** For one that is still open on its page for whoever comes back. */
  begin?(page: Page): Promise<unknown>;
  field(page: Page): Locator;
}

const press = (name: string) => (page: Page) => page.getByRole("button", { name, exact: true }).click();

const FORMS: Record<string, Form> = {
  agent: {
    show: (page) => showAgentsTab(page).then(() => press("Создать ИИ-агента")(page)),
    field: (page) => page.getByLabel("Название", { exact: true }),
  },
  queue: {
    show: showContactCentre,
    begin: press("Создать очередь"),
    field: (page) =>
      page.getByRole("form", { name: "Новая клиентская очередь" }).getByLabel("Название", { exact: true }),
  },
  plan: { show: openPlanner, field: (page) => page.getByLabel("Название") },
};

test("a form waits for whoever looks into a chat, and is a fresh one after “Отмена”", async ({ openPerson }) => {
  const { page } = await openPerson(PEOPLE.pavel);
  for (const [name, { show, begin, field }] of Object.entries(FORMS)) {
    await show(page);
    await begin?.(page);
    await field(page).fill("Не дописано");
    await page.locator(".railItem", { hasText: "Чаты" }).click();
    await openChat(page, CHATS.pavelMarina.title);

    await show(page);
    expect(await field(page).inputValue(), name).toBe("Не дописано");
    await press("Отмена")(page);
    await show(page);
    await begin?.(page);
    expect(await field(page).inputValue(), name).toBe("");
  }
});
