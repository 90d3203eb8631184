/*
 * Drives one request for control through the server's routes, from refusal through consent to
 * expiry. Timur asks, Olga shares her screen and decides, and Denis sits in the same meeting as an
 * outsider to the agreement. The steps share one server and build on each other, so their order
 * matters.
 */
import { expect, test } from "vitest";
import type { Conference } from "../../../../client/records/conference.ts";
import type { RemoteControlSession } from "../../../../shared/remoteControl/session.ts";
import { CHATS, PEOPLE } from "../../sample/facts.ts";
import { callerAs, testServer } from "../../testClient.ts";

const SESSIONS = "/v1/remote-control/sessions";

test("two of a meeting agree about control, nobody else hears of it, and it ends when one of them leaves", async () => {
  const server = await testServer({ answersCalls: false });
  const [olga, timur, denis] = [PEOPLE.olga, PEOPLE.timur, PEOPLE.denis].map((person) => callerAs(server, person));
  if (!olga || !timur || !denis) throw new Error("Somebody is missing");
  type Answer = { conference: Conference };
  const { conference } = await olga<Answer>(`POST /v1/conversations/${CHATS.development.id}/conference/start`);
  const host = conference.endpoints?.find(({ user_id }) => user_id === PEOPLE.olga.id)?.livekit_identity;
  const wish = {
    context_type: "conference",
    context_id: conference.active_session_id,
    host_identity: host,
    track_sid: "TR_1",
    public_key: "anna-key",
  };
  const ask = () => timur<RemoteControlSession>(`POST ${SESSIONS}`, wish);
  // Timur has not joined yet, and both ends must be in the meeting before a request is even
  // stored.
  expect((await ask()).http).toBe(404);
  for (const person of [timur, denis]) await person(`POST /v1/conferences/${conference.id}/join`);

  const asked = await ask();
  expect(asked).toMatchObject({ state: "pending", host_identity: host, controller_key: "anna-key" });
  const one = `${SESSIONS}/${asked.id}`;
  // Denis is in the meeting but is neither end, so he gets the same 404 as for an id that does not
  // exist.
  expect((await denis(`GET ${one}`)).http).toBe(404);
  // Timur may see the request but not decide it, hence 409 and not 404.
  expect((await timur(`POST ${one}/accept`, { public_key: "own" })).http).toBe(409);
  expect(await olga(`POST ${one}/accept`, { public_key: "host-key" })).toMatchObject({ state: "active" });
  expect(await timur(`GET ${one}`)).toMatchObject({ state: "active", host_key: "host-key" });
  // Accepting works only from "pending", and the first accept has already moved it to "active".
  expect((await olga(`POST ${one}/accept`, { public_key: "again" })).http).toBe(409);

  await timur(`POST /v1/conferences/${conference.id}/leave`);
  // No timer or event expires the request: this read notices that Timur is gone.
  expect(await olga(`GET ${one}`)).toMatchObject({ state: "expired" });
  expect((await olga(`POST ${one}/renew`)).http).toBe(409);
});
