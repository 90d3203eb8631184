import { expect } from "vitest";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { bubbles, field, fieldText, openChat } from "../harness/chatPage.ts";
import { test } from "../harness/fixtures.ts";
import { chooseFor } from "../sending/actions.ts";

const { pavel } = PEOPLE;
const CHAT = CHATS.pavelMarina;

test("a text is scheduled, changed and cancelled, and one from another device arrives", async ({
  server,
  openPerson,
}) => {
  const { page } = await openPerson(pavel);
  const named = (name: string) => page.getByRole("button", { name, exact: true });
  const opener = named("Запланированные сообщения");
  const queued = (text: string | RegExp) => page.locator(".scheduleQueue li", { hasText: text });
  await openChat(page, CHAT.title);
  await chooseFor(page, "Кофе с меня", "Ответить");
  await page.keyboard.insertText("Планёрка");
  await opener.click();
  await page.getByText("а не как ответ").waitFor();
  await page.getByLabel("Когда отправить").fill("2020-01-01T10:30");
  await named("Запланировать").click();
  await page.getByText("Это время уже прошло").waitFor();
  await page.getByLabel("Когда отправить").fill("2099-01-01T10:30");
  await page.getByLabel("Повтор").selectOption("weekly");
  await named("Запланировать").click();
  await queued(/Планёрка.*Каждую неделю.*10:30/).waitFor();
  await named("Закрыть").click();
  await page.keyboard.insertText("Другой черновик");
  await expect.poll(() => opener.innerText()).toBe("1");

  await opener.click();
  await named("Изменить").click();
  await fieldText(page).toBe("Планёрка");
  await field(page).fill("Планёрка в переговорной");
  await page.keyboard.press("Enter");
  await fieldText(page).toBe("Другой черновик");
  await opener.click();
  await queued(/в переговорной.*Каждую неделю.*10:30/).waitFor();
  expect(server.messages(CHAT.id).at(-1)?.body).not.toContain("Планёрка");

  await named("Изменить").click();
  await field(page).press("End");
  await page.keyboard.type(" на пятом");
  // A slip of the hand costs no word.
  await page.keyboard.press("Escape");
  await named("Открыть").click();
  await opener.click();
  await page.getByLabel("Повтор").selectOption("daily");
  await named("Сохранить").click();
  await queued(/в переговорной на пятом.*Каждый день.*10:30/).waitFor();

  const schedule = (body: string, inMs: number) =>
    server.request(pavel.id, `POST /v1/conversations/${CHAT.id}/scheduled-messages`, {
      body,
      frequency: "once",
      send_at: new Date(Date.now() + inMs).toISOString(),
    });
  await schedule("Завтра", 86_400_000);
  await queued("Завтра").waitFor();
  await queued("Планёрка").getByRole("button", { name: "Отменить" }).click();
  await named("Удалить").click();
  await queued("Планёрка").waitFor({ state: "detached" });
  await schedule("Вот-вот", 300);
  await bubbles(page, "Вот-вот").waitFor();
  await expect.poll(() => opener.innerText()).toBe("1");

  await queued("Завтра").getByRole("button", { name: "Изменить" }).click();
  await field(page).press("End");
  await page.keyboard.type(" утром");
  await page.keyboard.press("Escape");
  const queue = `/v1/conversations/${CHAT.id}/scheduled-messages`;
  const { messages } = (await server.request(pavel.id, `GET ${queue}`)) as { messages: { id: string }[] };
  await server.request(pavel.id, `DELETE ${queue}/${messages[0]?.id}`);
  await named("Открыть").click();
  await fieldText(page).toBe("Другой черновик\n\nЗавтра утром");
});
