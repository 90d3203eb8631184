import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { showChat, type MainScreen } from "../harness/screen.ts";
import { chooseFor, picker } from "./actions.ts";

export const screens: readonly MainScreen[] = [
  {
    name: "forward-picker",
    person: PEOPLE.pavel,
    // A row is named by its chat and space, without its second line.
    waivedRule: "label-content-name-mismatch",
    async reach(page) {
      await showChat(page, CHATS.pavelMarina.title);
      await chooseFor(page, "", "Переслать");
      await picker(page).locator(".listRow").first().waitFor();
    },
  },
];
