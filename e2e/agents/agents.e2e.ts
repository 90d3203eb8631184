import { expect } from "vitest";
import type { VirtualUser } from "../../client/records/agent.ts";
import { RISK_ANALYST } from "../../platform/messenger/resources/agents/sampleAgents.ts";
import { PEOPLE } from "../../platform/messenger/sample/facts.ts";
import { BANK_SPACE_ID } from "../../platform/messenger/sample/groupScripts.ts";
import { chooseSpace, create } from "../groups/groupPages.ts";
import { bubbles, field, write } from "../harness/chatPage.ts";
import { test } from "../harness/fixtures.ts";
import { button } from "../harness/screen.ts";
import { createBot, editAgent, editor, saveButton, showAgentsTab, textField } from "./agentPages.ts";

const { pavel, marina, anna } = PEOPLE;
const AGENTS = `/v1/virtual-users?space_id=${BANK_SPACE_ID}`;
type Listed = { virtual_users: VirtualUser[] };

test("a skill and an agent are proposed from their titles, and the agent answers by them", async ({
  server,
  openPerson,
}) => {
  Object.assign(server.settings, { answers: true, answerPace: 0.02 });
  const { page } = await openPerson(pavel);
  await showAgentsTab(page);

  // The template stands at once, and the server's late answer spares what was typed meanwhile.
  const proposals = server.faults.hold("POST /v1/agent-skills/suggestions");
  await button(page, "Добавить навык").click();
  await page.getByLabel("Название").fill("Договоры аренды");
  await expect.poll(() => page.getByLabel("Описание").inputValue()).toContain('"Договоры аренды"');
  await page.getByLabel("Инструкция").fill("Сверяй срок и штрафы.");
  proposals.remove();
  await expect.poll(() => page.getByLabel("Описание").inputValue()).toContain("правовые риски");
  await page.getByRole("checkbox", { name: "YouTrack" }).check();
  await saveButton(page).click();

  await button(page, "Создать ИИ-агента").click();
  await page.getByLabel("Название").fill("Юрист");
  await textField(page, "Инструкция").getByText("Спорные случаи передавай юристу.").waitFor();
  await page.getByRole("checkbox", { name: /^Договоры аренды/ }).check();
  await page.getByLabel("Permanent token").fill("perm-typed-secret");
  await saveButton(page).dblclick();

  await editAgent(page, "Юрист");
  expect(await page.getByLabel("Permanent token").inputValue()).toBe("");
  expect(await page.getByLabel("Permanent token").getAttribute("placeholder")).toContain("Оставьте пустым");

  // A token that a colleague replaces meanwhile is the one that my save keeps.
  await page.getByLabel("Base URL").fill("https://tasks.example");
  const lawyer = async () =>
    (await server.request<Listed>(pavel.id, `GET ${AGENTS}`)).virtual_users.find(
      (one) => one.virtual_user.user?.display_name === "Юрист",
    );
  const made = await lawyer();
  const replaced = await server.request<VirtualUser>(
    marina.id,
    `PATCH /v1/virtual-users/${made?.virtual_user.user_id}`,
    {
      model_tier: "large",
      tool_attachments: [{ ...made?.tool_attachments?.[0], credential: { secret_values: { token: "perm-other" } } }],
    },
  );
  await expect.poll(() => page.getByLabel("LLM-модель").inputValue()).toBe("large");
  await saveButton(page).click();
  await editor(page).waitFor({ state: "detached" });
  expect((await lawyer())?.tool_attachments).toEqual([
    { ...replaced.tool_attachments?.[0], config: { base_url: "https://tasks.example" } },
  ]);

  await button(page, /^Юрист/).click();
  await bubbles(page, "Здравствуйте! Я Юрист.").waitFor();
  await field(page).click();
  await write(page, "Посмотри договор");
  await bubbles(page, "Спорные случаи передавай юристу").filter({ hasText: "Сверяй срок и штрафы." }).waitFor();
  await button(page, "К настройкам пространства").click();
  await button(page, "Создать ИИ-агента").waitFor();
});

test("a form outlives a colleague's save, a cut network and a failed reload", async ({ server, openPerson }) => {
  const { page } = await openPerson(pavel);
  await showAgentsTab(page);
  await editAgent(page, RISK_ANALYST.name);
  await page.getByLabel("Название").fill("Риск-менеджер");
  await button(page, "Назад к настройкам пространства").click();
  await editAgent(page, RISK_ANALYST.name);
  await page.getByText("Изменения не сохранены").waitFor();
  await server.request(marina.id, `PATCH /v1/virtual-users/${RISK_ANALYST.id}`, { model_tier: "large" });
  await expect.poll(() => page.getByLabel("LLM-модель").inputValue()).toBe("large");
  await page.getByLabel("Поиск по имени").fill("гусева");
  await button(page, "Выбрать найденных").click();

  server.faults.drop("PATCH /v1/virtual-users/:id", { times: 1 });
  await saveButton(page).click();
  await editor(page).getByRole("alert").waitFor();
  await saveButton(page).click();
  await button(page, /^Риск-менеджер.*Доступ: 4/).waitFor();

  // Without the server's proposal the template is used; without the new list the agent is made all the same.
  server.faults.refuse("POST /v1/virtual-users/suggestions");
  await button(page, "Создать ИИ-агента").click();
  await page.getByLabel("Название").fill("Критик");
  await page.getByText("Могу помочь критически разобрать").waitFor();
  server.faults.refuse("GET /v1/agent-controllers");
  await saveButton(page).click();
  await page.getByText("Агент создан. Не удалось обновить список агентов.").waitFor();
  await button(page, /^Риск-менеджер/).waitFor();
  server.faults.clear();
  await button(page, "Повторить загрузку ИИ-агентов").click();
  await button(page, /^Критик/).waitFor();
  const { virtual_users } = await server.request<Listed>(pavel.id, `GET ${AGENTS}`);
  expect(virtual_users.filter(({ prompt }) => prompt?.includes('"Критик"'))).toHaveLength(1);

  // An agent that the list no longer holds is not offered as a new one.
  await editAgent(page, "Критик");
  server.faults.prepare("GET /v1/virtual-users", { virtual_users: [] });
  server.publish(pavel.id, { type: "space.agent.updated", payload: { space_id: BANK_SPACE_ID } });
  await page.getByText("AI-агент удалён или больше вам не доступен.").waitFor();
  expect(await saveButton(page).count()).toBe(0);
});

test("a bot's token is shown once and can be replaced; tool servers are edited in place", async ({ openPerson }) => {
  const { page } = await openPerson(pavel);
  const token = page.getByLabel("Токен · сохраните до закрытия");
  await showAgentsTab(page);
  await createBot(page, "sever_desk_bot");
  const host = await page.getByLabel("Адрес API").inputValue();
  const first = await token.inputValue();
  await button(page, "Готово").click();
  await editAgent(page, "Бот заявок");
  await button(page, "Заменить токен").click();
  await page.getByRole("alertdialog").getByRole("button", { name: "Заменить" }).click();
  const second = await token.inputValue();
  const statusOf = async (one: string) => (await fetch(`${host}/bot${one}/getMe`)).status;
  expect([await statusOf(first), await statusOf(second)]).toEqual([401, 200]);
  await button(page, "Готово").click();
  expect(await page.evaluate(() => JSON.stringify([localStorage, sessionStorage]))).not.toContain(second);

  await button(page, "Добавить MCP").click();
  await page.getByLabel("Название", { exact: true }).fill("Курсы валют");
  await page.getByLabel("Server URL").fill("rates");
  await page.keyboard.press("Enter");
  await page.getByText("Укажите адрес сервера целиком").waitFor();
  await page.getByLabel("Server URL").fill("https://rates.example");
  await page.keyboard.press("Enter");
  await page.getByRole("listitem").filter({ hasText: "Курсы валют" }).getByRole("button").click();
  await page.getByLabel("Статус", { exact: true }).selectOption("disabled");
  await page.getByRole("form", { name: "MCP-сервер" }).getByRole("button", { name: "Сохранить" }).click();
  await page.getByRole("listitem").filter({ hasText: "Курсы валют" }).getByText("Выключен").waitFor();
});

test("a plain member makes an agent from the create menu, and may change only that one", async ({ openPerson }) => {
  const { page } = await openPerson(anna);
  await chooseSpace(page);
  await create(page, /^AI-агент в пространстве/);
  await page.getByLabel("Название").fill("Дежурный");
  await saveButton(page).click();
  await editor(page).waitFor({ state: "detached" });
  await showAgentsTab(page);
  await button(page, "Действия AI-агента Дежурный").waitFor();
  expect(await button(page, "Действия AI-агента").count()).toBe(1);
  expect(await page.getByText(/Навыки пространства|MCP-серверы|Аналитик рисков/).count()).toBe(0);
});
