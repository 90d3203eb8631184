import type { Page } from "playwright";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { named, photo, pick } from "../attaching/attachingPage.ts";
import { type MainScreen, showChat } from "../harness/screen.ts";

async function correctText(page: Page): Promise<void> {
  await showChat(page, CHATS.launch.title);
  await page
    .locator(".composerRichInput")
    .fill("марина, экран соберу к 14:30. мурманск просел но щас зделаю отдельный слайд");
  await named(page, "Исправить текст").click();
  await named(page, "Заменить текст").waitFor();
}

async function draftPost(page: Page): Promise<void> {
  await showChat(page, CHATS.launch.title);
  await named(page, "Создать пост с ИИ").click();
  await page
    .getByRole("textbox", { name: "Ваш запрос" })
    .fill("карта Север выходит 1 июня. в пилоте выдана 1071 карта, это выше плана");
  await named(page, "Создать текст").click();
  await named(page, "Добавить в черновик").waitFor();
}

// "Для кого", "Что изобразить?" and "Вписать" are short for longer accessible names.
const waivedRule = "label-content-name-mismatch";
const screen = (name: string, reach: MainScreen["reach"]): MainScreen => ({
  name,
  person: PEOPLE.pavel,
  prepare: async (server) => void (server.settings.answerPace = 0),
  reach,
  waivedRule,
});

export const screens: readonly MainScreen[] = [
  screen("ai-variant", correctText),
  screen("ai-language", async (page) => {
    await correctText(page);
    await page.getByLabel("Тон", { exact: true }).selectOption("formal");
    await named(page, "Добавить ссылку").click();
    await named(page, "Без перевода").click();
    await page.getByLabel("Введите любой язык").fill("Татарский");
  }),
  screen("ai-post", async (page) => {
    await draftPost(page);
    await page.getByText("Ваш запрос").click();
    await named(page, "Стиль").click();
  }),
  screen("ai-cover", async (page) => {
    await draftPost(page);
    await page.getByRole("radio", { name: "Изображение" }).click();
    await page.getByLabel("Запрос для изображения").fill("Северное сияние над горами");
    await named(page, "Создать изображение").click();
    await page.getByAltText("Обложка поста").waitFor();
  }),
  screen("ai-photo", async (page) => {
    await showChat(page, CHATS.launch.title);
    await pick(page, "Изображение", [photo("Рассвет.jpg"), photo("Озеро.jpg", 160)]);
    await named(page, "Изменить с ИИ").click();
    await page.getByLabel("Что изменить на фото").fill("Сделай теплее, как на закате");
    await named(page, "Создать").click();
    await page.getByRole("button", { name: "Применить и вернуться", disabled: false }).waitFor();
  }),
];
