import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { button, type MainScreen } from "../harness/screen.ts";
import { telegramImportDialog, uploadChat } from "./importPages.ts";

const { pavel, marina } = PEOPLE;

export const screens: readonly MainScreen[] = [
  { name: "import-mapping", person: pavel, reach: (page) => uploadChat(page, marina.name) },
  {
    name: "import-done",
    person: pavel,
    async reach(page) {
      await uploadChat(page, marina.name);
      await button(page, "Начать импорт").click();
      await telegramImportDialog(page).getByText("8 импортировано").waitFor();
    },
  },
];
