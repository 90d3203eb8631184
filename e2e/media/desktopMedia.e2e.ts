import type { Locator } from "playwright";
import { expect } from "vitest";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { isPolicyViolation } from "../../scripts/chromium.ts";
import { test } from "../harness/desktop.ts";
import { button, showChat } from "../harness/screen.ts";
import { inkOf, showMediaChat } from "./mediaPage.ts";

test("on the desktop a PDF comes through the bridge, and the viewer fills the screen with the window", async ({
  openDesktop,
}) => {
  const { main } = await openDesktop(PEOPLE.pavel);
  const { page } = main;
  const isFullScreen = async () => (await main.state())?.fullScreen;
  await showMediaChat(page);

  await button(page, /Памятка для отделений/).click();
  await expect.poll(() => inkOf(page.getByRole("group", { name: /страница 1$/ }))).toBeGreaterThan(1000);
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

test("the desktop's content policy lets a diagram and a HEIC be drawn", async ({ openDesktop }) => {
  const { page } = (await openDesktop(PEOPLE.pavel)).main;
  const refusals: string[] = [];
  page.on("console", (line) => isPolicyViolation(line.text()) && refusals.push(line.text()));
  async function isDrawn(frame: Locator) {
    await page.locator(".threadBody").dispatchEvent("wheel", { deltaY: -1 });
    await frame.evaluate((element) => element.scrollIntoView({ block: "center" }));
    return frame.evaluate((element) => Boolean(element.querySelector("img")?.naturalWidth));
  }

  await showChat(page, CHATS.development.title);
  await expect.poll(() => isDrawn(page.locator(".diagramFrame").last())).toBe(true);
  await showMediaChat(page);
  await expect.poll(() => isDrawn(button(page, /IMG_0412/))).toBe(true);
  expect(refusals).toEqual([]);
});
