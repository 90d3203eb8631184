/*
 * Exercises agents through the routes of a test server: who may find and manage them, how they
 * count as members, what becomes of secrets, and when they speak. Each test starts a server of its
 * own, so the changes it makes to the sample analyst do not reach the others.
 */
import { expect, test } from "vitest";
import type { VirtualUser } from "../../../../client/records/agent.ts";
import { PEOPLE } from "../../sample/facts.ts";
import { BANK_SPACE_ID } from "../../sample/groupScripts.ts";
import { callerAs, testServer } from "../../testClient.ts";
import { toolId } from "./builtIn.ts";
import { RISK_ANALYST } from "./sampleAgents.ts";

const { pavel, marina, aliya, anna } = PEOPLE;
const AGENTS = `/v1/virtual-users?space_id=${BANK_SPACE_ID}`;
const ANALYST = `/v1/virtual-users/${RISK_ANALYST.id}`;

test("who may find, change and equip agents", async () => {
  const server = await testServer();
  const bot = await callerAs(server, anna)<VirtualUser>(`POST ${AGENTS}`, {
    display_title: "Бот",
    controller_key: "telegram_bot",
    telegram_username: "desk_bot",
  });
  const botPath = `/v1/virtual-users/${bot.virtual_user.user_id}`;
  const skills = `POST /v1/spaces/${BANK_SPACE_ID}/agent-skills`;
  // The empty patches change nothing and so test rights alone: 404 for someone who cannot find the
  // agent, 403 for someone who can but may not manage it. Anna has rights over the bot because she
  // made it above. The rows run one after another on the same server.
  const cases = [
    [anna, `PATCH ${ANALYST}`, {}, 404],
    [aliya, `PATCH ${ANALYST}`, {}, 403],
    [pavel, `PATCH ${ANALYST}`, { skill_ids: ["gone"] }, 400],
    [anna, `PATCH ${botPath}`, {}, 200],
    [marina, `PATCH ${botPath}`, {}, 200],
    [pavel, `POST ${botPath}/credentials/rotate`, {}, 403],
    [anna, "POST /v1/conversations/dm", { peer_user_id: RISK_ANALYST.id }, 403],
    [anna, "POST /v1/conversations/group", { title: "Обход", member_ids: [RISK_ANALYST.id] }, 403],
    [aliya, "POST /v1/conversations/dm", { peer_user_id: RISK_ANALYST.id }, 200],
    [anna, skills, { title: "Навык" }, 403],
    [marina, skills, { title: "Навык" }, 200],
  ] as const;
  for (const [person, route, body, status] of cases) {
    expect((await callerAs(server, person)(route, body)).http, `${person.name}: ${route}`).toBe(status);
  }
});

test("a space's agent is no stranger in its groups, and none to whoever leaves the space", async () => {
  const call = callerAs(await testServer(), aliya);
  const group = { title: "Риски", space_id: BANK_SPACE_ID, member_ids: [RISK_ANALYST.id] };
  expect(await call("POST /v1/conversations/group", group)).toMatchObject({ has_external_members: false });
  // The chat is opened while Aliya is still in the space, so the 404 below comes from leaving and
  // not from a chat that never was.
  const { id } = await call<{ id: string }>("POST /v1/conversations/dm", { peer_user_id: RISK_ANALYST.id });
  await call(`POST /v1/spaces/${BANK_SPACE_ID}/leave`);
  expect((await call(`POST /v1/conversations/${id}/messages`, { body: "Ты тут?" })).http).toBe(404);
});

test("secrets are not told back, and a save without them keeps them", async () => {
  const call = callerAs(await testServer(), pavel);
  const save = (client_secret: string, credential: object) =>
    call<VirtualUser>(`PATCH ${ANALYST}`, {
      bitrix_app_settings: { portal: "bank.example", client_secret },
      tool_attachments: [{ tool_id: toolId("youtrack"), credential }],
    });
  const first = await save("s3cret", { secret_values: { token: "s3cret" } });
  // Covers both the reply to the save and the later list, since either could give the secret away.
  expect(JSON.stringify([first, await call(`GET ${AGENTS}`)])).not.toContain("s3cret");
  // The real id overrides the matcher. Had the first reply lacked one, the matcher would stay and
  // the last expectation would fail.
  const credential = { credential_id: expect.any(String), ...first.tool_attachments?.[0]?.credential };
  // This save sends an empty client secret and only the credential id, as a form does that never
  // saw the secrets.
  expect(await save("", credential)).toMatchObject({
    bitrix_app_settings: { has_client_secret: true },
    tool_attachments: [{ credential }],
  });
});

test("in a group an agent greets, then answers as its trigger says, until it is switched off", async () => {
  const server = await testServer({ answers: true, answerPace: 0 });
  const call = callerAs(server, pavel);
  const { id } = await call<{ id: string }>("POST /v1/conversations/group", {
    title: "Риски",
    member_ids: [RISK_ANALYST.id],
  });
  const say = (body: string) => call<{ id: string }>(`POST /v1/conversations/${id}/messages`, { body });
  const said = () => server.messages(id).filter(({ senderId }) => senderId === RISK_ANALYST.id);
  // Waits for the greeting before anything is said, so that it is the first message in the
  // comparison at the end.
  await expect.poll(said).toHaveLength(1);
  await say("Не к нему");
  // The trigger is widened in the same save that disables the agent, so its silence after the next
  // message can only come from the status.
  await call(`PATCH ${ANALYST}`, { lifecycle_status: "disabled", trigger_mode: "every_message" });
  await say("Пока выключен");
  await call(`PATCH ${ANALYST}`, { lifecycle_status: "active" });
  const question = await say("Нужна сводка");
  // The answer comes in the background, so the test polls for a reply to this question. The exact
  // list below then proves that the two earlier messages got none.
  await expect.poll(() => said().at(-1)?.replyToId).toBe(question.id);
  expect(said().map(({ body }) => body)).toEqual([
    expect.stringContaining("Здравствуйте!"),
    expect.stringContaining("Начни с отстающих"),
  ]);
});
