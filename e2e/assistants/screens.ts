import { BOT_CHAT } from "../../platform/messenger/resources/bots/sampleBot.ts";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { field } from "../harness/chatPage.ts";
import { button, showChat, type MainScreen } from "../harness/screen.ts";
import { findChat } from "./findChat.ts";

export const screens: readonly MainScreen[] = [
  {
    name: "assistant-tools",
    person: PEOPLE.pavel,
    async prepare(server) {
      const { answers, answerPace } = server.settings;
      const { length } = server.messages(CHATS.assistant.id);
      Object.assign(server.settings, { answers: true, answerPace: 0 });
      server.post(PEOPLE.pavel.id, CHATS.assistant.id, "Исследуй конкурентов");
      while (server.messages(CHATS.assistant.id).length < length + 2) await new Promise(setImmediate);
      Object.assign(server.settings, { answers, answerPace });
    },
    async reach(page) {
      await showChat(page, CHATS.assistant.title);
      await button(page, "Ход работы").click();
      await button(page, "Размышления").click();
    },
  },
  {
    name: "bot",
    person: PEOPLE.pavel,
    async reach(page) {
      await findChat(page, BOT_CHAT.title);
      await showChat(page, BOT_CHAT.title);
      await button(page, "Мои брони").waitFor();
    },
  },
  {
    name: "bot-commands",
    person: PEOPLE.pavel,
    async reach(page) {
      await findChat(page, BOT_CHAT.title);
      await showChat(page, BOT_CHAT.title);
      await field(page).fill("/");
      await page.getByRole("listbox", { name: "Команды бота" }).waitFor();
    },
  },
];
