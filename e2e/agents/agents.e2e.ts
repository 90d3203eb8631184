import { setTimeout as sleep } from "node:timers/promises";
import { expect } from "vitest";
import type { AgentCapabilities, AgentSkill, VirtualUser } from "../../client/records/agent.ts";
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
  // Whoever has begun to think about a text there is not interrupted.
  const greeting = textField(page, "Приветственное сообщение").locator("textarea");
  await greeting.focus();
  await textField(page, "Инструкция").getByText("Спорные случаи передавай юристу.").waitFor();
  await page.keyboard.type("Добрый день!");
  expect(await greeting.inputValue()).toBe("Добрый день!");
  // Nor is whoever is about to change a proposed one, with the other left blank.
  const prompt = textField(page, "Инструкция");
  await prompt.getByText("Редактировать").click();
  await greeting.fill("");
  await prompt.locator("textarea").focus();
  await sleep(1000);
  await page.keyboard.type("!");
  await greeting.fill("Добрый день!");
  expect(await prompt.locator("textarea").inputValue()).toContain("!");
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
  await bubbles(page, "Добрый день!").waitFor();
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
  await server.request(marina.id, `PATCH /v1/virtual-users/${RISK_ANALYST.id}`, { model_tier: "large" });
  await expect.poll(() => page.getByLabel("LLM-модель").inputValue()).toBe("large");
  await page.getByLabel("Поиск по имени").fill("гусева");
  await button(page, "Выбрать найденных").click();

  // One that the page has not heard of is kept as well.
  const unheard = server.faults.refuse("GET /v1/agent-controllers");
  const skill = await server.request<AgentSkill>(marina.id, `POST /v1/spaces/${BANK_SPACE_ID}/agent-skills`, {
    title: "Оценка залога",
  });
  const theirs = { prompt: "Отвечай кратко.", skill_ids: [skill.id] };
  await server.request(marina.id, `PATCH /v1/virtual-users/${RISK_ANALYST.id}`, theirs);
  server.faults.drop("PATCH /v1/virtual-users/:id", { times: 1 });
  await saveButton(page).click();
  await editor(page).getByRole("alert").waitFor();
  unheard.remove();
  await saveButton(page).click();
  await button(page, /^Риск-менеджер.*Доступ: 4/).waitFor();
  const { virtual_users: saved } = await server.request<Listed>(pavel.id, `GET ${AGENTS}`);
  expect(saved).toContainEqual(expect.objectContaining(theirs));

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

test("what was made without an answer is found and finished, not made again", async ({ server, openPerson }) => {
  const { page } = await openPerson(pavel);
  const title = page.getByLabel("Название", { exact: true });
  const submit = button(page, /^Создать$/);
  await showAgentsTab(page);

  async function createAfterLoss(route: string, listRoute: string) {
    server.faults.drop(route, { lose: "answer" });
    server.faults.drop(listRoute);
    await title.fill("Черновик");
    await submit.click();
    await page.getByRole("alert").getByText("Нет связи с сервером").waitFor();
    server.faults.clear();
    await title.fill("Чистовик");
    await submit.click();
    await title.waitFor({ state: "detached" });
  }

  await button(page, "Добавить MCP").click();
  await page.getByLabel("Server URL").fill("https://rates.example");
  await createAfterLoss("POST /v1/spaces/:id/agent-mcp-servers", "GET /v1/agent-capabilities");
  await button(page, "Добавить навык").click();
  await createAfterLoss("POST /v1/spaces/:id/agent-skills", "GET /v1/agent-capabilities");
  await button(page, "Создать ИИ-агента").click();
  await page.getByLabel("Тип агента").selectOption("telegram_bot");
  await page.getByLabel("Имя бота").fill("sever_desk_bot");
  await createAfterLoss("POST /v1/virtual-users", "GET /v1/virtual-users");

  await page.getByText("Бот создан, но его токен не дошёл").waitFor();
  await button(page, "Заменить токен").click();
  await page.getByRole("alertdialog").getByRole("button", { name: "Заменить" }).click();
  await page.getByLabel("Токен · сохраните до закрытия").waitFor();

  const { virtual_users } = await server.request<Listed>(pavel.id, `GET ${AGENTS}`);
  const { skills = [], mcp_servers = [] } = await server.request<AgentCapabilities>(
    pavel.id,
    `GET /v1/agent-capabilities?space_id=${BANK_SPACE_ID}`,
  );
  const titles = [
    ...virtual_users.map(({ virtual_user }) => virtual_user.user?.display_name),
    ...[...skills, ...mcp_servers].map((one) => one.title),
  ];
  expect(titles.filter((one) => one?.endsWith("овик"))).toEqual(["Чистовик", "Чистовик", "Чистовик"]);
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
