import type { Page } from "playwright";
import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { holdMeeting, pressInCall } from "../conferences/meetingPage.ts";
import { button, type MainScreen } from "../harness/screen.ts";
import { drawInMeeting, drawLine } from "./drawingPage.ts";

const shared = {
  person: PEOPLE.pavel,
  // The button under "Камера" is named after what it does to the video.
  waivedRule: "label-content-name-mismatch",
  needsOwnMedia: true,
} as const;

async function enter(page: Page) {
  await page.getByRole("alert").getByRole("button", { name: "Войти" }).click();
  await page.getByText("4 в звонке", { exact: true }).waitFor({ state: "attached" });
}

/** In a narrow call it stands in the menu of the rest. */
async function pressDraw(page: Page) {
  await page.locator(".callStage").hover();
  if (!(await button(page, "Рисовать").isVisible())) await pressInCall(page, "Ещё");
  await button(page, "Рисовать").click();
}

export const screens: readonly MainScreen[] = [
  {
    ...shared,
    name: "drawing-offer",
    prepare: holdMeeting,
    async reach(page) {
      await enter(page);
      await pressDraw(page);
      await page.locator(".callMenu [aria-busy]").waitFor({ state: "detached" });
    },
  },
  {
    ...shared,
    name: "drawing-sheet",
    prepare: drawInMeeting,
    async reach(page) {
      await enter(page);
      await button(page, "Открыть лист для рисования").click();
      await page.locator(".drawingCanvas text").last().waitFor();
    },
  },
  {
    ...shared,
    name: "drawing-news",
    prepare: drawInMeeting,
    async reach(page) {
      await enter(page);
      await page.getByText("появился лист для рисования").waitFor();
      await page.locator(".callGallery video").last().waitFor();
    },
  },
  {
    ...shared,
    name: "drawing-on-screen",
    prepare: holdMeeting,
    async reach(page) {
      await enter(page);
      await page.locator(".callStage").hover();
      if (!(await button(page, "Показ экрана").isVisible())) await pressInCall(page, "Ещё");
      await button(page, "Показ экрана").click();
      await page.locator(".shareFrame > video").waitFor();
      await pressDraw(page);
      await button(page, "Рисовать на экране").click();
      await drawLine(page, [0.3, 0.7], [0.5, 0.75], [0.7, 0.7]);
    },
  },
];
