import { expect } from "vitest";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { openChat, resendButton, write } from "../harness/chatPage.ts";
import { test } from "../harness/desktop.ts";

test("an upload passes the host, and so does the server's refusal of it", async ({ server, openDesktop }) => {
  const { page } = (await openDesktop(PEOPLE.pavel)).main;
  await openChat(page, CHATS.pavelMarina.title);
  await page.locator(".composer").evaluate((composer) => {
    const dataTransfer = new DataTransfer();
    dataTransfer.items.add(new File([new Uint8Array(3_000_000)], "выгрузка.bin"));
    composer.dispatchEvent(new DragEvent("drop", { bubbles: true, dataTransfer }));
  });
  await page.locator(".composer").getByText("выгрузка.bin").waitFor();

  server.faults.refuse("POST /v1/conversations/:id/messages", { message: "Хранилище занято", times: 1 });
  await write(page, "Выгрузка");
  await page.getByText("Хранилище занято").waitFor();
  await resendButton(page).click();
  await expect
    .poll(() => server.messages(CHATS.pavelMarina.id).at(-1)?.attachments)
    .toMatchObject([{ size: 3_000_000 }]);
});
