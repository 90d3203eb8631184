import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { button, type MainScreen } from "../harness/screen.ts";
import { showMediaChat } from "../media/mediaPage.ts";

function searched(name: string, file: RegExp, query: string, shown: string): MainScreen {
  return {
    name,
    person: PEOPLE.pavel,
    async reach(page) {
      await showMediaChat(page);
      await button(page, file).click();
      await page.getByLabel("Поиск в документе").fill(query);
      await page.locator(shown).waitFor();
    },
  };
}

export const screens: readonly MainScreen[] = [
  searched("viewer-document", /Выдача и замена\.docx/, "замена", ".officePage:has(> img) [data-active]"),
  searched("viewer-workbook", /Отделения и смета\.xlsx/, "мурманск", ".sheetCell[aria-current]"),
];
