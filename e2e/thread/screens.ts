import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { showChat, type MainScreen } from "../harness/screen.ts";

export const screens: readonly MainScreen[] = [
  {
    name: "group",
    person: PEOPLE.pavel,
    async reach(page) {
      await showChat(page, CHATS.launch.title);
      await page.locator(".composerRichInput").click();
      await page.keyboard.insertText("Соберу к 14:30, цифры пилота уже есть у Веры");
    },
  },
  { name: "assistant", person: PEOPLE.pavel, reach: (page) => showChat(page, CHATS.assistant.title) },
  {
    name: "message-menu",
    person: PEOPLE.pavel,
    async reach(page) {
      await showChat(page, CHATS.pavelMarina.title);
      await page.locator("[data-message-id] .bubble").last().click({ button: "right" });
      await page.getByRole("menu").waitFor();
    },
  },
];
