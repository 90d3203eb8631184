import { describe, expect, test } from "vitest";
import type { JsonRecord } from "../../../records/json.ts";
import { type Answer, offline, refusal } from "../../testing/scriptedServer.ts";
import { passTime, settle } from "../../testing/sessionRig.ts";
import {
  BANK,
  CANCEL,
  createSsoRig,
  DISCOVERY,
  discoveryWith,
  EXCHANGE,
  inMinutes,
  REFERENCE,
  START,
  started,
  STATUS,
  statusIs,
  TRANSACTION_ID,
  USER,
  uuid,
} from "../../testing/ssoRig.ts";
import { SsoSessionUnavailableError } from "./ssoError.ts";
import { isSsoDeepLink } from "./ssoTransactions.ts";
import { normalizeWorkEmail } from "./workEmail.ts";

const INVALID = "некорректный ответ";

const outcome = (work: Promise<unknown>) =>
  work.then(
    () => "accepted",
    (error: Error) => error.message,
  );
const says = (text: string) => expect.stringContaining(text);

function discoveryOfSize(bytes: number): Answer {
  const text = JSON.stringify(discoveryWith()());
  const padded = text + " ".repeat(bytes - Buffer.byteLength(text));
  return () => new Response(padded, { headers: { "Content-Type": "Application/JSON" } });
}

test.each<[string, Answer, string]>([
  ["without the method", discoveryWith({ methods: ["phone_otp"] }), INVALID],
  [
    "with 17 providers",
    discoveryWith({ providers: Array.from({ length: 17 }, (_, n) => ({ ...BANK, id: `p${n}` })) }),
    INVALID,
  ],
  ["with a provider twice", discoveryWith({ providers: [BANK, BANK] }), INVALID],
  ["with an id that begins with a digit", discoveryWith({ providers: [{ ...BANK, id: "1c" }] }), INVALID],
  ["with a tab in a name", discoveryWith({ providers: [{ ...BANK, display_name: "А\tБ" }] }), INVALID],
  ["that is a web page", () => new Response(JSON.stringify(discoveryWith()())), INVALID],
  ["of exactly 64 KiB", discoveryOfSize(65_536), "accepted"],
  ["of one byte more", discoveryOfSize(65_537), INVALID],
])("a discovery document %s", async (_name, discovery, expected) => {
  const { server, login } = createSsoRig();
  server.answer(DISCOVERY, discovery);
  expect(await outcome(login())).toContain(expected);
});

test.each<[string, JsonRecord, string]>([
  ["https://velmo.example", {}, "accepted"],
  ["http://127.0.0.1:4870", { authorization_url: "http://127.0.0.1:4870/id" }, "accepted"],
  ["http://10.0.0.5", {}, "нужен HTTPS-сервер"],
  ["http://localhost.evil.example", {}, "нужен HTTPS-сервер"],
  ["http://127.0.0.1:4870", { authorization_url: "http://id.example/" }, INVALID],
  ["https://velmo.example", { authorization_url: "http://127.0.0.1/admin" }, INVALID],
  ["https://velmo.example", { authorization_url: "javascript:alert(1)" }, INVALID],
  ["https://velmo.example", { authorization_url: "https://id.example@evil.example/" }, INVALID],
  ["https://velmo.example", { expires_at: inMinutes(60) }, INVALID],
  ["https://velmo.example", { expires_at: inMinutes(-1) }, INVALID],
])("%s starting a transaction with %j", async (origin, fields, expected) => {
  const { server, host, login, signal } = createSsoRig();
  host.servers.defaultOrigin = origin;
  server.answer(START, started(fields));
  expect(await outcome(login().then((client) => client.start(BANK.id, "c", signal)))).toContain(expected);
});

describe("a failure", () => {
  const limited = (seconds: string) => () => new Response("", { status: 429, headers: { "Retry-After": seconds } });

  test.each<["login" | "link" | "reauthenticate", Answer, string, number]>([
    ["login", limited("5"), "Слишком много попыток", 5000],
    ["login", limited("900"), "Слишком много попыток", 60_000],
    ["login", refusal(429), "Слишком много попыток", 60_000],
    ["login", refusal(502), "временно недоступен", 5000],
    ["login", offline, "Не удалось связаться", 5000],
    ["login", refusal(409), "завершён или истёк", 0],
    ["login", refusal(403), "Начните заново или обратитесь", 0],
    ["link", refusal(403), "не более пяти минут назад", 0],
    ["reauthenticate", refusal(409), "ту же рабочую учётную запись", 0],
    ["login", statusIs("completed", { completion_reference: "short" }), INVALID, 0],
  ])("of a %s is put in words, with the wait it calls for (%#)", async (purpose, answer, text, retryAfter) => {
    const rig = createSsoRig();
    rig.server.answer(STATUS, answer);
    const status = (await rig[purpose]()).status(TRANSACTION_ID, "v", rig.signal);
    await expect(status).rejects.toMatchObject({ message: says(text), retryAfter });
  });

  test("of the account's own token is told apart", async () => {
    const { server, link, signal } = createSsoRig();
    server.revokeAll();
    await expect((await link()).identities(signal)).rejects.toBeInstanceOf(SsoSessionUnavailableError);
  });

  test("is what a late answer becomes, and an abort stays an abort", async () => {
    const { server, login, signal } = createSsoRig();
    const client = await login();
    const release = server.hold(STATUS);
    const late = outcome(client.status(TRANSACTION_ID, "v", signal));
    await settle();
    await passTime(10_000);
    const caller = new AbortController();
    const cancelled = outcome(client.status(TRANSACTION_ID, "v", caller.signal));
    await settle();
    caller.abort();
    release();
    expect([await late, await cancelled]).toEqual([says("Не удалось связаться"), "Cancelled"]);
  });
});

test.each<["link" | "reauthenticate", string, JsonRecord]>([
  ["link", "that carries a session", { identity_id: uuid(3), provider_id: BANK.id }],
  ["reauthenticate", "for another user", { user: { id: uuid(4) } }],
  ["reauthenticate", "for another device", { current_device: { device_id: "other" } }],
])("the result of a %s %s is refused", async (purpose, _name, fields) => {
  const rig = createSsoRig();
  rig.server.answer(EXCHANGE, () => ({ ...rig.server.issue(USER), ...fields }));
  await expect((await rig[purpose]()).exchange(TRANSACTION_ID, "v", REFERENCE, rig.signal)).rejects.toThrow(INVALID);
});

test("no secret goes to another server or installation, but a cancel outlives its screen", async () => {
  const { server, host, context, link, signal } = createSsoRig();
  const client = await link();
  server.answer(DISCOVERY, discoveryWith({}, uuid(8)));
  await expect(client.exchange(TRANSACTION_ID, "v", REFERENCE, signal)).rejects.toThrow("Сервер изменён");
  await expect(client.identities(signal)).rejects.toThrow("Откройте настройки заново");

  context.assertCurrent.mockImplementation(() => expect.fail("gone"));
  await client.cancel(TRANSACTION_ID, "v");
  host.servers = { ...host.servers, defaultOrigin: "https://other.example" };
  await client.cancel(TRANSACTION_ID, "v");
  expect(server.routes().filter((route) => route !== DISCOVERY)).toEqual([CANCEL]);
});

test("a return link names exactly its transaction and a reference", () => {
  const fields = `transaction_id=${TRANSACTION_ID}&completion_reference=${REFERENCE}`;
  const links = [
    `velmo://auth/sso#${fields}`,
    `velmo://auth/sso#${fields}&transaction_id=${TRANSACTION_ID}`,
    `velmo://auth/sso#${fields}&next=1`,
    `velmo://auth/sso?x#${fields}`,
    `https://auth/sso#${fields}`,
    `velmo://auth/sso#${fields.replace(TRANSACTION_ID, uuid(5))}`,
  ];
  expect(links.filter((link) => isSsoDeepLink(link, TRANSACTION_ID))).toEqual([links[0]]);
});

test("a work address keeps its name and gets a lower-case domain", () => {
  expect(normalizeWorkEmail(" A.Ivanova@Bank.Example ")).toBe("A.Ivanova@bank.example");
  for (const text of [
    "a@b@c.example",
    "a b@c.example",
    "@c.example",
    "a@",
    "a@-c.example",
    "a@c..example",
    "<a>@c.example",
  ]) {
    expect(() => normalizeWorkEmail(text), text).toThrow("Введите рабочий email");
  }
});
