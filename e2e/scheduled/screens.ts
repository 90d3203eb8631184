import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { button, type MainScreen, showChat } from "../harness/screen.ts";

export const screens: readonly MainScreen[] = [
  {
    name: "scheduled-messages",
    person: PEOPLE.pavel,
    async reach(page) {
      await showChat(page, CHATS.launch.title);
      await page.locator(".composerRichInput").fill("Коллеги, через десять минут планёрка по запуску");
      await button(page, "Запланированные сообщения").click();
      await page.getByLabel("Повтор").selectOption("daily");
      await button(page, "Запланировать").click();
      await page.locator(".scheduleQueue li").first().waitFor();
    },
  },
];
