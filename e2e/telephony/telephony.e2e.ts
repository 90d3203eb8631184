import { expect } from "vitest";
import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { test as flowTest } from "../harness/fixtures.ts";
import { button } from "../harness/screen.ts";
import { entries, section, showTelephony } from "./telephonyPages.ts";

const test = flowTest.extend({ serverOptions: { answersCalls: true, answerPace: 0.1 } });

test("a refused entry stays typed, other saves leave unsaved settings alone, and a new password registers", async ({
  openPerson,
  server,
}) => {
  const { page } = await openPerson(PEOPLE.pavel);
  await showTelephony(page);
  const settings = section(page, "Интеграция с ВАТС/SIP");
  await settings.getByLabel("Прокси SIP").fill("proxy.severbank.example");
  await settings.getByLabel("Порт прокси").fill("порт");

  const trunk = section(page, "Новый SIP-транк");
  await trunk.getByLabel("Название").fill("Филиал");
  await trunk.getByLabel("SIP-домен").fill("sip.example");
  server.faults.refuse("POST /v1/spaces/:id/telephony/sip-trunks", { times: 1, message: "ВАТС занята." });
  await button(page, "Добавить SIP-транк").click();
  await page.getByText("ВАТС занята.").waitFor();
  expect(await trunk.getByLabel("Название").inputValue()).toBe("Филиал");
  await button(page, "Добавить SIP-транк").click();
  await entries(page, "SIP-транки").filter({ hasText: "Филиал" }).waitFor();
  await expect.poll(() => trunk.getByLabel("Название").inputValue()).toBe("");

  await button(page, "Сохранить").click();
  await page.getByText("Порт прокси — это число").waitFor();
  await settings.getByLabel("Порт прокси").fill("5061");
  await button(page, "Сохранить").click();
  await page.getByText("Настройки телефонии сохранены.").waitFor();
  expect(await settings.getByLabel("Прокси SIP").inputValue()).toBe("proxy.severbank.example");

  const office = entries(page, "SIP-аккаунты").filter({ hasText: "Мурманск" });
  await office.getByRole("button", { name: "Изменить" }).click();
  await section(page, "Изменить SIP-аккаунт").getByLabel("Пароль SIP").fill("секрет");
  await button(page, "Сохранить изменения").click();
  await office.getByText("Регистрация…").waitFor();
  await office.getByText("Зарегистрирован").waitFor();

  // A deletion closes the form as well.
  const label = section(page, "Изменить SIP-аккаунт").getByLabel("Метка");
  const other = entries(page, "SIP-аккаунты").first();
  await other.getByRole("button", { name: "Изменить" }).click();
  await other.getByRole("button", { name: "Удалить" }).click();
  await page.getByRole("alertdialog").getByRole("button", { name: "Удалить" }).click();
  await label.waitFor({ state: "detached" });
});

test("a number is called, answers, and is called again from its chat", async ({ openPerson }) => {
  const { page } = await openPerson(PEOPLE.pavel);
  await showTelephony(page);
  await section(page, "Новый телефонный звонок").getByLabel("Номер").fill("8 (999) 123-45-67");
  await button(page, "Создать диалог и позвонить").click();
  await page.getByText("2 в звонке").waitFor();
  await button(page, "Выйти").click();
  await page.getByRole("heading", { name: "+79991234567" }).waitFor();
  await button(page, "Начать аудиозвонок").click();
  await page.getByText("2 в звонке").waitFor();
});
