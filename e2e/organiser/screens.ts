import type { Page } from "playwright";
import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { button, type MainScreen } from "../harness/screen.ts";
import { showPollChat } from "../polls/pollPage.ts";

/** A phone has it in the header's menu. */
async function openOrganiser(page: Page) {
  const name = "Открыть организатор мероприятия";
  if ((await page.locator(".alphaShell-phone").count()) === 0) return button(page, name).click();
  await button(page, "Действия чата").click();
  await page.getByRole("menuitem", { name }).click();
}

function organiserScreen(name: string, then?: (page: Page) => Promise<unknown>): MainScreen {
  return {
    name,
    person: PEOPLE.pavel,
    async reach(page) {
      await showPollChat(page);
      await openOrganiser(page);
      await page.getByText("проверен").waitFor();
      await then?.(page);
    },
  };
}

export const screens: readonly MainScreen[] = [
  organiserScreen("organiser"),
  organiserScreen("organiser-recipients", async (page) => {
    await page.getByLabel("Список участников для импорта").fill("first_name,phone\nИван,+79990000001");
    await button(page, "Импорт текста").click();
    await button(page, "Отметить").nth(5).click();
    await button(page, "QR").nth(5).click();
    await page.locator(".organiserQr code").waitFor();
    await page.locator(".organiserQr").evaluate((card) => card.scrollIntoView({ block: "center" }));
  }),
  organiserScreen("organiser-progress", (page) => page.locator(".organiserStats").scrollIntoViewIfNeeded()),
];
