import type { Page } from "playwright";
import { CHATS, PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { button, showChat, type MainScreen } from "../harness/screen.ts";

export const screens: readonly MainScreen[] = [
  {
    name: "group-chat",
    person: PEOPLE.pavel,
    async reach(page) {
      await showChat(page, CHATS.launch.title);
      await page.locator(".composerRichInput").click();
      await page.keyboard.insertText("Соберу к 14:30, цифры пилота уже есть у Веры");
    },
  },
  { name: "assistant", person: PEOPLE.pavel, reach: (page) => showChat(page, CHATS.assistant.title) },
  { name: "diagram", person: PEOPLE.pavel, reach: showDiagram },
  {
    name: "diagram-viewer",
    person: PEOPLE.pavel,
    async reach(page) {
      await showDiagram(page);
      await page.getByRole("button", { name: "Развернуть", exact: true }).click();
      await page.getByRole("dialog").waitFor();
    },
  },
  {
    name: "message-menu",
    person: PEOPLE.pavel,
    async reach(page) {
      await showChat(page, CHATS.pavelMarina.title);
      await page.locator("[data-message-id] .bubble").last().click({ button: "right" });
      await page.getByRole("menu").waitFor();
    },
  },
  {
    name: "selection",
    person: PEOPLE.pavel,
    async reach(page) {
      await showChat(page, CHATS.launch.title);
      await page.locator("[data-message-id] .bubble").last().click({ button: "right" });
      await page.getByRole("menuitem", { name: "Выбрать", exact: true }).click();
      await page.getByRole("group", { name: "Выбранные сообщения" }).waitFor();
      await page.getByRole("checkbox", { name: "Выделить сообщение" }).last().click();
    },
  },
  {
    name: "thread-search",
    person: PEOPLE.pavel,
    async reach(page) {
      await showChat(page, CHATS.launch.title);
      await button(page, "Поиск по чату").click();
      await page.getByRole("searchbox", { name: "Поиск в чате" }).fill("пилот");
      await page.locator(".threadSearchResults").waitFor();
    },
  },
  {
    name: "readers",
    person: PEOPLE.pavel,
    async reach(page) {
      await showChat(page, CHATS.launch.title);
      await page.locator(".bubble-own").last().click({ button: "right" });
      await page.getByRole("menuitem", { name: /^Прочитано/ }).click();
      await page.locator(".personRow strong").first().waitFor();
    },
  },
];

async function showDiagram(page: Page): Promise<void> {
  await showChat(page, CHATS.development.title);
  const diagram = page.locator(".diagramBlock").last();
  await page.locator(".diagramFrame").first().waitFor();
  await page.locator(".threadBody").dispatchEvent("wheel", { deltaY: -1 });
  await diagram.evaluate((element) => element.scrollIntoView({ block: "start" }));
  await diagram.getByRole("img").waitFor();
}
