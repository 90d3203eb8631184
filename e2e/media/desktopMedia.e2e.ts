import { expect } from "vitest";
import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { test } from "../harness/desktop.ts";
import { button } from "../harness/screen.ts";
import { inkOf, showMediaChat } from "./mediaPage.ts";

test("on the desktop a PDF comes through the bridge, and the viewer fills the screen with the window", async ({
  openDesktop,
}) => {
  const { main } = await openDesktop(PEOPLE.pavel);
  const { page } = main;
  const isFullScreen = async () => (await main.state())?.fullScreen;
  await showMediaChat(page);

  await button(page, /Памятка для отделений/).click();
  await expect.poll(() => inkOf(page.getByRole("img", { name: /страница 1$/ }))).toBeGreaterThan(1000);
  await page.keyboard.press("Escape");

  await button(page, /^Рассвет\.webp/).click();
  await page.locator(".viewerPicture > img[data-loaded]").waitFor();
  await button(page, "Копировать").click();
  await page.getByText("Изображение скопировано.").waitFor();
  await button(page, "Во весь экран").click();
  await expect.poll(isFullScreen).toBe(true);
  await page.evaluate(() => velmoDesktop?.setWindowFullscreen(false));
  await button(page, "Во весь экран").click();
  await expect.poll(isFullScreen).toBe(true);
  await page.getByRole("dialog").getByLabel("Закрыть", { exact: true }).click();
  await expect.poll(isFullScreen).toBe(false);
});
