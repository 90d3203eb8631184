import { expect } from "vitest";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { menuItem } from "../groups/groupPages.ts";
import { test } from "../harness/fixtures.ts";
import { button, row } from "../harness/screen.ts";
import { telegramImportDialog, uploadChat, uploadForum } from "./importPages.ts";

const { pavel, marina } = PEOPLE;

test("an old chat stands among the messages of both, and is taken back from the menu", async ({
  openPerson,
  server,
}) => {
  const [{ page }, { page: hers }] = [await openPerson(pavel), await openPerson(marina)];
  await row(hers, pavel.name).click();
  await uploadChat(page, marina.name);
  await telegramImportDialog(page).getByText("8 сообщений · 3 вложения").waitFor();
  await telegramImportDialog(page).getByLabel("Марина").selectOption({ label: marina.name });
  // A poll that fails neither ends the import nor locks its window.
  server.faults.drop("GET /v1/imports/telegram/:id", { times: 1 });
  await button(page, "Начать импорт").click();
  await telegramImportDialog(page).getByText("8 импортировано").waitFor();
  await button(page, /^Закрыть$/).click();
  for (const thread of [page, hers]) {
    await thread.locator(".threadBody, [aria-label='Переписка']").first().hover();
    await expect
      .poll(async () => {
        await thread.mouse.wheel(0, -4000);
        return thread.getByText("Палатку чуть не сдуло").count();
      })
      .toBe(1);
  }
  await page.getByTitle("Импортировано из Telegram").first().waitFor();

  await button(page, "Действия чата").click();
  await menuItem(page, "Импорт из Telegram").click();
  await menuItem(page, "Откатить импорт…").click();
  await button(page, "Откатить").click();
  await page.getByText("Импорт Telegram откачен: скрыто 8 сообщений.").waitFor();
  await page.getByText("Палатку чуть не сдуло").waitFor({ state: "detached" });
  await hers.getByText("Палатку чуть не сдуло").waitFor({ state: "detached" });
});

test("a forum's topics become chats of a folder, while its window is closed", async ({ openPerson, server }) => {
  const { page } = await openPerson(pavel);
  await row(page, CHATS.launch.title).waitFor();
  await uploadForum(page, "Розница");
  await telegramImportDialog(page).getByLabel("Касса").selectOption({ label: CHATS.launch.title });
  const answers = server.faults.hold("GET /v1/imports/telegram/:id");
  await button(page, "Начать импорт").click();
  await telegramImportDialog(page).getByText("Импорт выполняется в фоне.").waitFor();
  await page.keyboard.press("Escape");
  await telegramImportDialog(page).waitFor({ state: "detached" });
  answers.remove();
  await page.getByText("Импорт Telegram завершен: 5 новых, 0 дублей.").waitFor();
  await row(page, "Оформление зала").waitFor();
});
