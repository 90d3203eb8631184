import { hash } from "node:crypto";
import { expect, test } from "vitest";
import { PEOPLE } from "../sample/facts.ts";
import { caller, callerAs, testServer } from "../testClient.ts";
import { WORK_ACCOUNTS } from "./directory.ts";

const VERIFIER = "v".repeat(43);
const CHALLENGE = hash("sha256", VERIFIER, "base64url");
const DEVICE = { device_id: "laptop", platform: "web" };

test("a sign-on is exchanged once, after the provider, by the holder of its verifier", async () => {
  const call = caller(await testServer());
  const start = { ...DEVICE, provider_id: "sever", purpose: "login", client_challenge: CHALLENGE };
  const { id, authorization_url } = await call("POST /v1/auth/sso/transactions", start);
  const step = (name: string, body = {}) =>
    call(`POST /v1/auth/sso/transactions/${id}/${name}`, { verifier: VERIFIER, purpose: "login", ...body });
  expect((await step("exchange")).http).toBe(409);

  await fetch(String(authorization_url), {
    method: "POST",
    body: JSON.stringify({ email: WORK_ACCOUNTS.marina.email }),
  });
  const { completion_reference } = await step("status");
  expect((await step("exchange", { completion_reference, verifier: CHALLENGE })).http).toBe(404);
  expect(await step("exchange", { completion_reference })).toMatchObject({ user: { id: PEOPLE.marina.id } });
  expect((await step("exchange", { completion_reference })).http).toBe(409);
});

test("a pairing is approved only by one who has its code, and redeemed once by the device that showed it", async () => {
  const server = await testServer();
  const [fresh, pavel] = [caller(server), callerAs(server, PEOPLE.pavel)];
  const create = { ...DEVICE, direction: "new_device", device_name: "Ноутбук", receiver_challenge: CHALLENGE };
  const { id, lookup_code, comparison_code } = await fresh("POST /v1/auth/pairings", create);
  const seen = { confirmed: true, expected_user_id: PEOPLE.pavel.id, comparison_code };
  const approve = async (body: object) =>
    (await pavel(`POST /v1/auth/pairings/${id}/approve`, { ...seen, ...body })).http;
  const redeem = async (receiver_verifier: string) =>
    (await fresh(`POST /v1/auth/pairings/${id}/redeem`, { ...DEVICE, ...seen, receiver_verifier })).http;

  expect([await redeem(VERIFIER), await approve({}), await approve({ lookup_code, comparison_code: "0" })]).toEqual([
    409, 404, 409,
  ]);
  expect(await approve({ lookup_code })).toBe(200);
  expect([await redeem(CHALLENGE), await redeem(VERIFIER), await redeem(VERIFIER)]).toEqual([404, 200, 409]);
});

test("a device that has been signed out lets nobody in with what it approved before", async () => {
  const server = await testServer();
  const [fresh, pavel] = [caller(server), callerAs(server, PEOPLE.pavel)];
  const create = { ...DEVICE, direction: "new_device", device_name: "Ноутбук", receiver_challenge: CHALLENGE };
  const { id, lookup_code, comparison_code } = await fresh("POST /v1/auth/pairings", create);
  const seen = { confirmed: true, expected_user_id: PEOPLE.pavel.id, comparison_code };
  expect((await pavel(`POST /v1/auth/pairings/${id}/approve`, { ...seen, lookup_code })).http).toBe(200);

  server.revokeSessions(PEOPLE.pavel.id);
  const redeem = { ...DEVICE, ...seen, receiver_verifier: VERIFIER };
  expect((await fresh(`POST /v1/auth/pairings/${id}/redeem`, redeem)).http).toBe(409);
});
