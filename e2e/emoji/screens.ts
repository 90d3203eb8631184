import { STICKER_CHAT } from "../../platform/messenger/resources/stickers/sampleStickers.ts";
import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { type MainScreen, showChat } from "../harness/screen.ts";
import { named, openPicker, openReactionPicker } from "./pickerPage.ts";

const screen = (name: string, reach: MainScreen["reach"]): MainScreen => ({
  name,
  person: PEOPLE.pavel,
  async reach(page) {
    await showChat(page, STICKER_CHAT.title);
    await page.locator(".messageSticker img").waitFor();
    await reach(page);
  },
});

export const screens: readonly MainScreen[] = [
  screen("sticker-chat", (page) => page.locator(".stickerArt").waitFor()),
  screen("emoji-picker", async (page) => {
    await openPicker(page, "Эмодзи");
    await named(page, "Выбрать 🎉").hover();
  }),
  screen("emoji-reaction", (page) => openReactionPicker(page, "с меня пирог")),
  screen("sticker-pack", async (page) => {
    await openPicker(page, "Стикеры");
    await named(page, "Северные звери").click();
  }),
  screen("sticker-import", async (page) => {
    await openPicker(page, "Стикеры");
    await named(page, "Северные звери").waitFor();
    await named(page, "Добавить стикерпак").click();
  }),
];
