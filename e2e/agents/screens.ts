import type { Page } from "playwright";
import { BRANCH_SUMMARY, RISK_ANALYST } from "../../platform/messenger/resources/agents/sampleAgents.ts";
import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { button, type MainScreen } from "../harness/screen.ts";
import { createBot, editAgent, saveButton, showAgentsTab, textField } from "./agentPages.ts";

function agentsScreen(name: string, then?: (page: Page) => Promise<unknown>): MainScreen {
  return {
    name,
    person: PEOPLE.pavel,
    async reach(page) {
      await showAgentsTab(page);
      await then?.(page);
    },
  };
}

function editorScreen(name: string, group: string): MainScreen {
  return agentsScreen(name, async (page) => {
    await editAgent(page, RISK_ANALYST.name);
    await textField(page, group).evaluate((part) => part.scrollIntoView({ block: "start" }));
  });
}

export const screens: readonly MainScreen[] = [
  agentsScreen("agents"),
  agentsScreen("agents-tool-server", (page) => button(page, "Редактировать").last().click()),
  agentsScreen("agents-editor", (page) => editAgent(page, RISK_ANALYST.name)),
  editorScreen("agents-editor-skills", "Навыки"),
  editorScreen("agents-editor-access", "База знаний Велмо"),
  agentsScreen("agents-editor-text", async (page) => {
    await editAgent(page, RISK_ANALYST.name);
    await button(page, "Открыть поле Инструкция во весь экран").click();
  }),
  agentsScreen("agents-bot-refused", async (page) => {
    await button(page, "Создать ИИ-агента").click();
    await page.getByLabel("Тип агента").selectOption("telegram_bot");
    await page.getByLabel("Название").fill("Бот заявок ".repeat(12));
    await page.getByLabel("Имя бота").fill("sever_desk_bot");
    await saveButton(page).click();
    await page.getByRole("alert").getByText("Введите название").waitFor();
  }),
  agentsScreen("agents-bot-token", (page) => createBot(page, "sever_desk_bot")),
  agentsScreen("agents-skill", async (page) => {
    await page.getByRole("listitem").filter({ hasText: BRANCH_SUMMARY.title }).getByRole("button").click();
    await page.getByLabel("Когда использовать").waitFor();
  }),
];
