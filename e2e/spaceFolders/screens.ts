import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { row, type MainScreen } from "../harness/screen.ts";
import { button, create, item, showRetailFolder } from "./folderPages.ts";

export const screens: readonly MainScreen[] = [
  {
    name: "space-folder",
    person: PEOPLE.pavel,
    async reach(page) {
      await showRetailFolder(page);
      const picker = button(page, "Все пространства и папки");
      if (await picker.isVisible()) {
        await picker.click();
        return button(page, "Выбрать Розница").waitFor();
      }
      await row(page, CHATS.launch.title).click({ button: "right" });
      await item(page, "В папку").click();
      await item(page, "Новая папка…").waitFor();
    },
  },
  {
    name: "space-folder-settings",
    person: PEOPLE.pavel,
    async reach(page) {
      await showRetailFolder(page);
      await create(page, "Папка в пространстве Северный банк");
      await page.getByLabel("Название").fill("Кредитный комитет");
      await page.getByLabel("Видимость").selectOption("Строгий список");
      await page.getByRole("checkbox", { name: PEOPLE.marina.name }).check();
    },
  },
  {
    name: "space-folder-agents",
    person: PEOPLE.pavel,
    async reach(page) {
      await showRetailFolder(page);
      await create(page, "Добавить AI-агента");
      await page.getByRole("region", { name: "Добавить AI-агента" }).getByText(PEOPLE.vera.name).click();
    },
  },
  {
    name: "add-to-space",
    person: PEOPLE.pavel,
    async reach(page) {
      await row(page, CHATS.pavelMarina.title).click({ button: "right" });
      await item(page, "Добавить в пространство…").click();
      await page.getByRole("list", { name: "Пространства" }).waitFor();
    },
  },
];
