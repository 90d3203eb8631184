import { expect } from "vitest";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { test } from "../harness/fixtures.ts";

const LIST = "GET /v1/conversations";

test("the list waits, says that it failed, and comes with a retry", async ({ server, openPerson }) => {
  const held = server.faults.hold(LIST);
  const refusal = server.faults.refuse(LIST, { status: 400 });
  const { page } = await openPerson(PEOPLE.pavel);
  await page.getByRole("status", { name: "Загружаем чаты" }).waitFor();
  held.remove();

  const failure = page.getByRole("alert").filter({ hasText: "Список чатов недоступен" });
  await failure.waitFor();
  // Held again, so that no reload in the background takes the button away before the click.
  const retry = server.faults.hold(LIST);
  refusal.remove();
  await failure.getByRole("button", { name: "Повторить" }).click();
  retry.remove();
  await page.getByRole("list", { name: "Список чатов" }).getByText(CHATS.launch.title).waitFor();
});

test("a row follows its chat: a new message, opening it, a draft left behind", async ({ server, openPerson }) => {
  const { page } = await openPerson(PEOPLE.pavel);
  const rowOf = (title: string) => page.locator(".chatRow").filter({ has: page.locator("strong", { hasText: title }) });
  const row = rowOf(CHATS.pavelMarina.title);
  await row.waitFor();
  await expect.poll(() => server.sockets.count(PEOPLE.pavel.id)).toBe(1);

  server.post(PEOPLE.marina.id, CHATS.pavelMarina.id, "**Срочно** нужен макет");
  await row.getByText("Срочно нужен макет").waitFor();
  await row.getByLabel("Непрочитанных: 1").waitFor();

  await row.click();
  await expect.poll(() => row.getAttribute("aria-current")).toBe("true");
  await page.locator(".composerRichInput").fill("уже рисую");
  await rowOf(CHATS.launch.title).click();
  await row.getByText("Черновик: уже рисую").waitFor();
});
