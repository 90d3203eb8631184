/*
 * Drives the telephony routes over HTTP as a manager and a plain member of the sample bank. The
 * tests cover who may change and see what, how a number keeps one chat, and how a newly tied
 * number rings its owner. Each starts its own server, and those with played calls set the pace to
 * zero so that no test waits for real delays.
 */
import { expect, test } from "vitest";
import type { Call } from "../../../../client/records/call.ts";
import type { ConversationSummary } from "../../../../client/records/conversation.ts";
import type { SpaceSnapshot } from "../../../../client/records/space.ts";
import { PEOPLE } from "../../sample/facts.ts";
import { BANK_SPACE_ID } from "../../sample/groupScripts.ts";
import { callerAs, listen, testServer } from "../../testClient.ts";

const TELEPHONY = `/v1/spaces/${BANK_SPACE_ID}/telephony`;
/**
 * Spelled with an 8 and punctuation on purpose, so that the chat's title shows the number was
 * normalised.
 */
const PHONE_CHAT = { space_id: BANK_SPACE_ID, phone_number_or_extension: "8 (999) 123-45-67" };
/**
 * With registration off, an active account can call at once; otherwise it would spend its first
 * four seconds registering.
 */
const ACCOUNT = {
  label: "Касса",
  user_id: PEOPLE.anna.id,
  sip_username: "300",
  sip_password: "секрет",
  register_enabled: false,
  register_expires_seconds: 3600,
  active: true,
};

interface Opened {
  conversation: ConversationSummary;
  call?: Call;
}

test("only managers change the telephony, members see what is theirs, and no password comes back", async () => {
  const server = await testServer();
  const [pavel, anna] = [callerAs(server, PEOPLE.pavel), callerAs(server, PEOPLE.anna)];
  expect((await anna(`POST ${TELEPHONY}/sip-accounts`, ACCOUNT)).http).toBe(403);
  // Anna has no account yet, so there is no line for her. The same request succeeds at the end,
  // once the manager has made one in her name.
  expect((await anna("POST /v1/telephony/conversations", PHONE_CHAT)).http).toBe(409);
  const made = await pavel<SpaceSnapshot>(`POST ${TELEPHONY}/sip-accounts`, ACCOUNT);
  // Three come from the sample, the fourth is new.
  expect(made.telephony?.sip_accounts?.length).toBe(4);
  expect(JSON.stringify(made)).not.toContain("секрет");
  const { telephony } = await anna<SpaceSnapshot>(`GET /v1/spaces/${BANK_SPACE_ID}`);
  expect(telephony?.sip_accounts?.map(({ label }) => label)).toEqual(["Касса"]);
  expect(telephony?.sip_trunks).toEqual([]);
  expect((await anna("POST /v1/telephony/conversations", PHONE_CHAT)).http).toBe(200);
});

test("a number keeps its chat, which calls it again for as long as there is a line", async () => {
  const server = await testServer({ answersCalls: true, answerPace: 0 });
  const pavel = callerAs(server, PEOPLE.pavel);
  const first = await pavel<Opened>("POST /v1/telephony/conversations", { ...PHONE_CHAT, start_call: true });
  expect(first.conversation).toMatchObject({ type: "telephony_dm", title: "+79991234567" });
  // The subscriber picks up from a timer, after the response has gone out, so the status has to be
  // polled.
  await expect.poll(() => server.calls.current(PEOPLE.pavel.id)?.status).toBe("active");
  await pavel(`POST /v1/calls/${first.call?.id}/leave`);
  const again = { ...PHONE_CHAT, phone_number_or_extension: "+79991234567" };
  expect((await pavel<Opened>("POST /v1/telephony/conversations", again)).conversation.id).toBe(first.conversation.id);

  const call = { conversation_id: first.conversation.id, kind: "audio" };
  expect((await pavel("POST /v1/calls", call)).http).toBe(200);
  // The port must be sent: a missing one is refused, and the telephony would stay enabled.
  await pavel(`PATCH ${TELEPHONY}`, { enabled: false, sip_proxy_port: 0 });
  expect((await pavel("POST /v1/calls", call)).http).toBe(409);
});

test("a number that was tied to somebody rings them", async () => {
  const server = await testServer({ answersCalls: true, answerPace: 0 });
  // The socket has to be open before the number is tied, as the played caller passes over a user
  // who has none.
  const { waitFor } = await listen(server, server.mintSession(PEOPLE.pavel.id).accessToken);
  const pavel = callerAs(server, PEOPLE.pavel);
  const { telephony } = await pavel<SpaceSnapshot>(`GET ${TELEPHONY}`);
  const route = { sip_trunk_id: telephony?.sip_trunks?.[0]?.id, user_id: PEOPLE.pavel.id, active: true };
  const binding = { ...route, did_or_extension: "+78152550143" };
  expect((await pavel(`POST ${TELEPHONY}/bindings`, binding)).http).toBe(200);
  await waitFor({ type: "call.invite", payload: expect.objectContaining({ status: "ringing" }) });
  // The same number at the same trunk is taken now.
  expect((await pavel(`POST ${TELEPHONY}/bindings`, binding)).http).toBe(409);
});
