import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { button, showChat, type MainScreen } from "../harness/screen.ts";

export const screens: readonly MainScreen[] = [
  {
    name: "memo",
    person: PEOPLE.pavel,
    async reach(page) {
      await showChat(page, CHATS.launch.title);
      await button(page, /^Открыть заметки чата/).click();
      await page.getByRole("checkbox").first().waitFor();
    },
  },
];
