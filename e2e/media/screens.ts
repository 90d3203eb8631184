import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { button, type MainScreen } from "../harness/screen.ts";
import { showMediaChat } from "./mediaPage.ts";

function viewerOf(name: string, control: string | RegExp, shown: string): MainScreen {
  return {
    name,
    person: PEOPLE.pavel,
    async reach(page) {
      await showMediaChat(page);
      await button(page, control).first().click();
      await page.getByRole("dialog").locator(shown).first().waitFor();
    },
  };
}

export const screens: readonly MainScreen[] = [
  { name: "files-and-voice", person: PEOPLE.pavel, reach: showMediaChat },
  {
    name: "albums",
    person: PEOPLE.pavel,
    async reach(page) {
      await showMediaChat(page);
      await page.locator(".threadBody").hover();
      await page.mouse.wheel(0, -5000);
      await page.locator('[aria-label="IMG_0412.HEIC"] > img').waitFor({ state: "attached" });
    },
  },
  viewerOf("viewer-picture", /^Рассвет\.webp/, "img[data-loaded]"),
  viewerOf("viewer-pdf", /Памятка для отделений/, 'canvas:not([width="0"])'),
  viewerOf("viewer-markdown", /Тираж\.md/, "table"),
];
