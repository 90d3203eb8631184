import type { Page } from "playwright";
import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import type { MainScreen } from "../harness/screen.ts";
import { holdMeeting, pressInCall } from "./meetingPage.ts";

const invitation = (page: Page) => page.locator(".invitationBanner");

async function join(page: Page) {
  await invitation(page).getByRole("button", { name: "Войти" }).click();
  await page.locator(".callPanel").getByText("Тимур Сафин").waitFor();
}

const shared = { person: PEOPLE.pavel, prepare: holdMeeting };

export const roomScreens: readonly MainScreen[] = [
  { ...shared, name: "conference-invitation", reach: (page) => invitation(page).waitFor() },
  {
    ...shared,
    name: "conference-room",
    // The button under "Камера" is named after what it does to the video.
    waivedRule: "label-content-name-mismatch",
    reach: join,
  },
  {
    ...shared,
    name: "conference-leave",
    async reach(page) {
      await join(page);
      await pressInCall(page, "Выйти");
      await page.getByRole("dialog").waitFor();
    },
  },
];
