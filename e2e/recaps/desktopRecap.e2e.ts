import { expect } from "vitest";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { test } from "../harness/desktop.ts";
import { button, showChat } from "../harness/screen.ts";

test("on the desktop a recording comes through the bridge, and a turn's link names the user's server", async ({
  openDesktop,
  server,
}) => {
  const { app, main } = await openDesktop(PEOPLE.pavel);
  const { page } = main;
  await showChat(page, CHATS.pilot.title);
  await button(page, "Открыть расшифровку").click();
  await button(page, "Слушать с 01:02").click();
  const video = page.locator("video[aria-label='Запись встречи']");
  await expect.poll(() => video.evaluate((element: HTMLVideoElement) => element.currentTime)).toBeGreaterThan(62);

  await button(page, "Текст с 01:02").click();
  await button(page, "Ссылка").click();
  await page.getByText("Ссылка скопирована").waitFor();
  const link = new URL(new TextDecoder().decode(await app.controls.readClipboard("text/plain")));
  expect([link.origin, link.searchParams.has("recap_attachment")]).toEqual([server.origin, true]);

  // Pressed in a message, it stays in the application.
  await button(page, /^Закрыть$/).click();
  server.post(PEOPLE.marina.id, CHATS.pilot.id, link.href);
  await page.getByRole("link", { name: link.href }).click();
  await page.locator("[data-turn][aria-current]").getByText("01:02").waitFor();
});
