import { expect, onTestFinished, test, vi } from "vitest";
import { ApiRequestError } from "../../core/requests/ApiRequestError.ts";
import { createPairingFlow, type PairingSide } from "./pairingFlow.ts";
import { parsePairingInput, readPairingDiscovery } from "./pairingInput.ts";
import type { PairingTransport } from "./pairingTransport.ts";
import { describePairingState, type PairingAnswer } from "./pairingView.ts";

const ID = "22222222-2222-4222-8222-222222222222";
const SERVER = { origin: "https://velmo.example", instanceId: "11111111-1111-4111-8111-111111111111" };
const DOCUMENT = {
  schema_version: 1,
  instance_id: SERVER.instanceId,
  pairing_origin: SERVER.origin,
  auth: { methods: ["qr"], sso_policy: "optional" },
};
const CODE = "ABCDEFGHJKLM";
const CREDENTIAL = "c".repeat(43);
const POLL_MS = 2500;

const SIGNED_IN = { token: () => "token" };
const NEW_DEVICE = { onLogin: async () => {} };

function link(fields: Record<string, string> = {}): string {
  const usual = { v: "1", origin: SERVER.origin, instance: SERVER.instanceId, id: ID, credential: CREDENTIAL };
  return `velmo://pair#${new URLSearchParams({ ...usual, ...fields })}`;
}

function answer(fields: Partial<PairingAnswer> = {}): PairingAnswer {
  const place = { id: ID, origin: SERVER.origin, instance_id: SERVER.instanceId, expires_at: "" };
  return { ...place, state: "pending_approval", direction: "new_device", ...fields };
}

async function flowOf(side: PairingSide) {
  vi.useFakeTimers();
  const request = vi.fn<PairingTransport["request"]>(async () => answer());
  const receiver = async () => ({ verifier: "secret", receiver_challenge: "digest", device_id: "d", platform: "web" });
  const flow = createPairingFlow({ discover: async () => DOCUMENT, request, receiver }, side);
  const stop = flow.start();
  onTestFinished(() => (stop(), void vi.useRealTimers()));
  await vi.advanceTimersByTimeAsync(0);
  return {
    flow,
    request,
    stop,
    shown: flow.store.getState,
    sent: () => request.mock.calls.map(([operation]) => operation),
  };
}

test.each<[object, boolean]>([
  [{ pairing_origin: "http://127.0.0.1:4870" }, true],
  [{ pairing_origin: "http://velmo.example" }, false],
  [{ pairing_origin: "https://velmo.example/" }, false],
  [{ auth: { methods: ["phone_otp"], sso_policy: "optional" } }, false],
])("a server with %j offers pairing: %s", (fields, offered) => {
  expect(readPairingDiscovery({ ...DOCUMENT, ...fields }) !== null).toBe(offered);
});

test("a code is read however it is typed, and a link only when it is exact and of this server", () => {
  expect(parsePairingInput(" abcd-efgh jklm ", SERVER)).toEqual({ lookup_code: CODE });
  expect(parsePairingInput(link(), SERVER)).toEqual({ pairing_id: ID, credential: CREDENTIAL });
  const malformed = [
    CODE.slice(1),
    `${CODE}A`,
    CODE.replace("A", "1"),
    `${link()}&credential=${CREDENTIAL}`,
    link({ next: "1" }),
    link({ origin: "http://velmo.example" }),
    link().replace("pair", "pair/x"),
    link() + " ".repeat(2048),
  ];
  for (const text of malformed) expect(() => parsePairingInput(text, SERVER), text).toThrow("Это не QR входа");
  for (const text of [link({ instance: ID }), link({ origin: "https://other.example" })]) {
    expect(() => parsePairingInput(text, SERVER), text).toThrow("другому серверу");
  }
});

test.each<[PairingSide, Partial<PairingAnswer>, string]>([
  [SIGNED_IN, { direction: "existing_device" }, "Сканируйте QR, показанный на новом устройстве."],
  [NEW_DEVICE, { direction: "new_device" }, "Этот QR должен сканировать пользователь, который уже вошёл."],
  [SIGNED_IN, { instance_id: ID }, "Сервер изменился. Начните вход заново."],
])("a code that is not for this device is not shown (%#)", async (side, fields, error) => {
  const { flow, request, shown } = await flowOf(side);
  request.mockResolvedValue(answer(fields));
  await flow.resolve(CODE);
  expect(shown()).toMatchObject({ view: null, error });
});

test("a code that was only looked at is neither polled nor cancelled", async () => {
  const { flow, sent } = await flowOf(SIGNED_IN);
  await flow.resolve(CODE);
  await vi.advanceTimersByTimeAsync(POLL_MS * 3);
  await flow.cancel();
  expect(sent()).toEqual(["resolve"]);
});

test("polls keep what only an earlier answer told, pass over a rate limit, and end with the pairing", async () => {
  const { flow, request, shown } = await flowOf(NEW_DEVICE);
  const poll = () => vi.advanceTimersByTimeAsync(POLL_MS);
  const told = { qr_image: "picture", lookup_code: CODE, account: { id: "u", label: "Анна" } };
  request.mockResolvedValueOnce(answer(told));
  await flow.create("Ноутбук");
  expect(JSON.stringify(request.mock.calls)).not.toContain("secret");

  request.mockRejectedValueOnce(new ApiRequestError(429, "slow", "Подождите")).mockRejectedValueOnce(new Error("boom"));
  await poll();
  expect(shown().pollError).toBe("");
  await poll();
  expect(shown().pollError).toContain("Не удалось проверить вход. Пробуем снова…");
  await poll();
  expect(shown()).toMatchObject({ view: told, pollError: "" });

  request.mockClear().mockResolvedValue(answer({ state: "rejected" }));
  await vi.advanceTimersByTimeAsync(POLL_MS * 3);
  expect([request.mock.calls.length, shown().view?.lookup_code]).toEqual([1, undefined]);
});

test("a decision waits for the running poll, whose older answer would undo it", async () => {
  const { flow, request, shown, sent } = await flowOf(SIGNED_IN);
  await flow.create("");
  const poll = Promise.withResolvers<PairingAnswer>();
  request.mockReturnValueOnce(poll.promise).mockResolvedValue(answer({ state: "approved" }));
  await vi.advanceTimersByTimeAsync(POLL_MS * 2);
  const decisions = Promise.all([flow.decide("approve"), flow.decide("reject")]);
  poll.resolve(answer({ account: { id: "u", label: "Анна" } }));
  await decisions;
  expect([sent(), shown().view?.state]).toEqual([["create", "status", "approve"], "approved"]);
});

test("a session that this device could not keep is not reported as a sign-in", async () => {
  const { flow, request, shown } = await flowOf({ onLogin: () => Promise.reject(new Error("Хранилище закрыто.")) });
  request.mockResolvedValueOnce(answer({ state: "approved", account: { id: "u", label: "Анна" } }));
  await flow.create("Ноутбук");
  const login = { access_token: "a", refresh_token: "r", user: { id: "u" } };
  request.mockResolvedValueOnce(answer({ state: "consumed", login }));
  await flow.redeem();
  const { view, receiver, error } = shown();
  expect([error, view && describePairingState(view, receiver !== null)]).toEqual([
    "Хранилище закрыто.",
    expect.stringContaining("Начните заново"),
  ]);
});
