/*
 * Describes six states of the photo, attachment and voice interface, each as a name, a person and
 * a function that brings a page there. Five of them start from one shared album of three pictures
 * and a text file in the launch chat; the voice recording needs just the chat. Every function
 * leaves the page standing in the state it is named for, so whatever is opened last stays open.
 */
import type { Page } from "playwright";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { type MainScreen, showChat } from "../harness/screen.ts";
import { dragOverPhoto, named, photo, pick, plugMicrophone, textFile } from "./attachingPage.ts";

/**
 * Four files are picked at once, and that number returns below in "Отправить · 4" and "Вложения
 * сообщения: 4". A file added or taken away here changes both names.
 */
async function openAlbum(page: Page): Promise<void> {
  await showChat(page, CHATS.launch.title);
  await page.locator(".composerRichInput").fill("Кадры для первого слайда");
  await pick(page, "Изображение", [
    photo("Рассвет.jpg"),
    photo("Озеро.jpg", 160),
    photo("Вечер.jpg", 280),
    textFile("Смета.txt"),
  ]);
  await page.getByRole("img", { name: "Изображение целиком" }).waitFor();
}

// "Вписать", "Изменить фото" and "К сообщению" are short for longer accessible names.
const waivedRule = "label-content-name-mismatch";
const screen = (name: string, reach: MainScreen["reach"]): MainScreen => ({
  name,
  person: PEOPLE.pavel,
  reach,
  waivedRule,
});

export const screens: readonly MainScreen[] = [
  screen("media-composer", openAlbum),
  screen("photo-crop", async (page) => {
    await openAlbum(page);
    await named(page, "Обрезать").click();
    await page.getByText("Точная настройка").click();
    await dragOverPhoto(page, [0.005, 0.005], [0.2, 0.25]);
  }),
  screen("photo-text", async (page) => {
    await openAlbum(page);
    await named(page, "Рисовать").click();
    await dragOverPhoto(page, [0.2, 0.3], [0.4, 0.2], [0.7, 0.3]);
    await named(page, "Применить").click();
    await named(page, "Текст").click();
    await named(page, "Добавить текст").click();
    await named(page, "Цвет: Белый").click();
    await dragOverPhoto(page, [0.33, 0.43], [0.5, 0.7]);
  }),
  screen("attachment-tray", async (page) => {
    await openAlbum(page);
    await page.keyboard.press("Escape");
    await pick(page, "Файл", [textFile("Отчёт.txt", "")]);
    await page.getByRole("alert").waitFor();
    await named(page, "Вложения").click();
    await page.getByRole("menu").waitFor();
  }),
  screen("edit-attachments", async (page) => {
    await openAlbum(page);
    await named(page, "Отправить · 4").click();
    await page.getByRole("dialog").waitFor({ state: "detached" });
    // A sent message stands in the chat under an id that begins with "local-" for a while. ArrowUp
    // has to wait until that id is gone, because the key is meant to open the stored message with
    // its four attachments.
    await page.locator("[data-message-id^=local-]").waitFor({ state: "detached" });
    await page.locator(".composerRichInput").press("ArrowUp");
    await page.getByRole("region", { name: "Вложения сообщения: 4" }).waitFor();
  }),
  screen("voice-recording", async (page) => {
    await showChat(page, CHATS.launch.title);
    await plugMicrophone(page);
    await named(page, "Записать голосовое").click();
    await page.getByRole("timer").waitFor();
  }),
];
