import type { Page } from "playwright";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { BANK_SPACE_ID } from "../../platform/messenger/sample/groupScripts.ts";
import { button, type MainScreen } from "../harness/screen.ts";
import { chooseFromMenu, showSpacePage } from "./spacePages.ts";

const { pavel, marina } = PEOPLE;
const showGroups = (page: Page) => showSpacePage(page, "Группы");

export const screens: readonly MainScreen[] = [
  { name: "space-members", person: pavel, reach: (page) => showSpacePage(page) },
  {
    name: "space-suspended-edit",
    person: pavel,
    prepare: async (server) => server.suspendSpace(BANK_SPACE_ID),
    async reach(page) {
      await showGroups(page);
      await button(page, "Редактировать").click();
    },
  },
  {
    name: "space-group-admins",
    person: marina,
    async reach(page) {
      await showGroups(page);
      await chooseFromMenu(page, `Действия группы ${CHATS.duty.title}`, "Админы группы");
      await button(page, "Назначить админом").first().waitFor();
    },
  },
  {
    name: "space-managed-group",
    person: marina,
    async reach(page) {
      await showGroups(page);
      await page.locator(".recordMain", { hasText: CHATS.duty.title }).click();
      await page.locator(".memberRow").first().waitFor();
    },
  },
  {
    name: "space-delete",
    person: pavel,
    async reach(page) {
      await showSpacePage(page);
      await chooseFromMenu(page, "Дополнительные действия", "Удалить пространство");
    },
  },
];
