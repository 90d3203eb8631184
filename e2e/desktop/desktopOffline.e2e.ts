import { expect } from "vitest";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { chatRow, test } from "../harness/desktop.ts";

const DIRECT = CHATS.pavelMarina;

test("a start without a network shows the last list and messages, and catches up when it is back", async ({
  server,
  openDesktop,
}) => {
  server.post(PEOPLE.marina.id, DIRECT.id, "До отключения");
  const { main } = await openDesktop(PEOPLE.pavel);
  const message = (body: string) => main.page.locator(".messageRow").getByText(body, { exact: true });
  await chatRow(main, DIRECT.title).click();
  await message("До отключения").waitFor();

  server.goOffline();
  server.post(PEOPLE.marina.id, DIRECT.id, "Без сети");
  await main.page.reload();
  await chatRow(main, DIRECT.title).getByText("До отключения").click();
  await message("До отключения").waitFor();

  server.goOnline();
  await main.page.evaluate(() => dispatchEvent(new Event("online")));
  await message("Без сети").waitFor();
  await chatRow(main, DIRECT.title).getByText("Без сети").waitFor();
  expect(await main.page.getByRole("alert").allInnerTexts()).toEqual([]);
});
