import { sampleServiceChat } from "../../platform/messenger/resources/serviceRequests/sampleRequests.ts";
import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { BANK_SPACE_ID } from "../../platform/messenger/sample/groupScripts.ts";
import { button, showChat, type MainScreen } from "../harness/screen.ts";
import { servicePanel, showProfile } from "./servicePages.ts";

const { pavel } = PEOPLE;

export const screens: readonly MainScreen[] = [
  {
    name: "service-request",
    person: pavel,
    // The initials on a client's face are decoration.
    waivedRule: "label-content-name-mismatch",
    async reach(page) {
      await showChat(page, sampleServiceChat("Северный ветер, ООО").title);
      await servicePanel(page).getByText("Тикет 1 из 2").waitFor();
      await button(page, "Создать тикет").click();
    },
  },
  { name: "service-profile", person: pavel, reach: showProfile },
  {
    name: "service-guest",
    person: null,
    path: `/public/spaces/${BANK_SPACE_ID}`,
    reach: (page) => page.getByLabel("Ваше имя").waitFor(),
  },
];
