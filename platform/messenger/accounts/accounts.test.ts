/*
 * Follows accounts through the messenger's API and sockets: signing in by code, renewing tokens,
 * ending sessions and being seen online. A test has its own server, and its steps build on each
 * other, so their order matters. Time limits are crossed by moving the clock, not by waiting.
 * Results of calls are matched on their fields, with the HTTP status as `http`.
 */
import { afterEach, expect, test, vi } from "vitest";
import { PEOPLE, SAMPLE_CODE } from "../sample/facts.ts";
import { caller, callerAs, listen, testServer } from "../testClient.ts";

type Tokens = { access_token: string; refresh_token: string };

const { pavel, marina } = PEOPLE;

// Gives back the real clock, or the shifted time would leak into the next test.
afterEach(() => void vi.useRealTimers());

/**
 * Fake timers are not switched on, so only `Date` moves, while real timers and sockets go on
 * working. Repeated calls add up.
 */
function passSeconds(seconds: number): void {
  vi.setSystemTime(Date.now() + seconds * 1000);
}

test("a new number goes through code, terms and profile", async () => {
  const server = await testServer();
  const call = caller(server);
  const { request_id, is_new_user } = await call("POST /v1/auth/request-otp", { phone_e164: "+79995550001" });
  const verify = (code: string) => call<Tokens>("POST /v1/auth/verify-otp", { request_id, code, device_id: "d" });
  const resend = (channel: string) => call("POST /v1/auth/resend-otp", { request_id, channel });
  expect(is_new_user).toBe(true);
  // The first code has only just been sent, so another is refused until the thirty seconds passed
  // below are over.
  expect(await resend("sms")).toMatchObject({ http: 429, retry_after_seconds: expect.any(Number) });

  // Five wrong tries use the code up: the sixth attempt fails although its code is right.
  for (let tries = 0; tries < 5; tries++) expect(await verify("000000")).toMatchObject({ code: "invalid_otp" });
  expect(await verify(SAMPLE_CODE)).toMatchObject({ code: "expired_otp" });
  passSeconds(30);
  expect(await resend("vk")).toMatchObject({ code: "otp_channel_unavailable" });
  // A new code revives the same request, whose `request_id` the next `verify` still uses.
  expect(await resend("otp_call")).toMatchObject({ delivery_channel: "otp_call" });
  const newcomer = caller(server, (await verify(SAMPLE_CODE)).access_token);
  // A code works once, even when it was right.
  expect(await verify(SAMPLE_CODE)).toMatchObject({ code: "expired_otp" });

  expect(await newcomer("GET /v1/profile/me")).toMatchObject({ user: { profile_completed_at: "" } });
  // Before the terms are accepted the profile can be read, but conversations cannot.
  expect(await newcomer("GET /v1/conversations")).toMatchObject({ http: 428, code: "terms_acceptance_required" });
  const { terms_version } = await newcomer("GET /v1/policies/current");
  // Accepting any version but the current one is a conflict and does not count as consent.
  expect(await newcomer("POST /v1/policies/accept", { terms_version: "0" })).toMatchObject({ http: 409 });
  await newcomer("POST /v1/policies/accept", { terms_version });
  expect(await newcomer("PUT /v1/profile/me", { first_name: "Юна", last_name: "Ли" })).toMatchObject({
    user: { display_name: "Юна Ли", profile_completed_at: expect.stringMatching(/Z$/) },
  });
  // Asking about Pavel is no error; his status is simply left out.
  expect(await newcomer("POST /v1/user-statuses/batch", { user_ids: [pavel.id] })).toMatchObject({ statuses: [] });
});

test("tokens expire and rotate; a replaced refresh token works until its successor is in use", async () => {
  const server = await testServer({ accessTokenSeconds: 100 });
  const { accessToken, refreshToken } = server.mintSession(pavel.id);
  const refresh = (refresh_token: string) => caller(server)<Tokens>("POST /v1/auth/refresh", { refresh_token });
  const statusWith = async (token: string) => (await caller(server, token)("GET /v1/spaces")).http;

  // Marina's claims are put under Pavel's signature. Both tokens are genuine, but the mixture must
  // not be.
  const [header, , signature] = accessToken.split(".");
  const othersClaims = server.mintSession(marina.id).accessToken.split(".")[1];
  expect(await statusWith(`${header}.${othersClaims}.${signature}`)).toBe(401);
  // One second more than the lifetime of 100 that the server was given.
  passSeconds(101);
  expect(await statusWith(accessToken)).toBe(401);

  // The result is ignored, as if the answer had been lost on its way. The client then has only the
  // old token, which must work once more.
  await refresh(refreshToken);
  const repeated = await refresh(refreshToken);
  // Using the new access token shows that the successor has arrived. From then on the old refresh
  // token is refused, while the successor's own still works.
  expect(await statusWith(repeated.access_token)).toBe(200);
  expect(await refresh(refreshToken)).toMatchObject({ http: 401 });
  expect(await refresh(repeated.refresh_token)).toMatchObject({ http: 200 });
});

test("only the end of its own session closes a socket with 4001", async () => {
  const server = await testServer();
  // Two sessions of the same person, to show that logging out of one leaves the other's socket
  // open.
  const [leaving, staying] = [server.mintSession(pavel.id), server.mintSession(pavel.id)];
  const socket = await listen(server, leaving.accessToken);
  await listen(server, staying.accessToken);

  await caller(server)("POST /v1/auth/logout", { refresh_token: leaving.refreshToken });
  expect(await socket.closeCode).toBe(4001);
  // The access token has not expired, but its session has ended: the socket opens and is then
  // closed with 4001. An expired token, as below, already fails at the handshake with 401.
  expect(await (await listen(server, leaving.accessToken)).closeCode).toBe(4001);
  expect(server.sockets.count(pavel.id)).toBe(1);

  server.expireTokens();
  await expect(listen(server, staying.accessToken)).rejects.toThrow("401");
});

test("presence follows sockets, and is hidden while someone is away", async () => {
  const server = await testServer();
  const watcher = await listen(server, server.mintSession(pavel.id).accessToken);
  // The revision goes up with each change, so Marina's arrival is expected as 2 and her departure
  // as 3.
  const presence = (online: boolean, presence_revision: number) => ({
    type: "user.presence.updated",
    payload: expect.objectContaining({ user_id: marina.id, online, presence_revision }),
  });
  await listen(server, server.mintSession(marina.id).accessToken);
  await watcher.waitFor(presence(true, 2));
  server.sockets.cut(marina.id);
  await watcher.waitFor(presence(false, 3));

  // Marina is connected again, so the `online: false` below can only come from her being away.
  await listen(server, server.mintSession(marina.id).accessToken);
  const expires_at = new Date(Date.now() + 60_000).toISOString();
  await server.request(marina.id, "PUT /v1/profile/me/status", { kind: "away", expires_at });
  const batch = () => callerAs(server, pavel)("POST /v1/user-statuses/batch", { user_ids: [marina.id] });
  expect(await batch()).toMatchObject({ statuses: [{ kind: "away", online: false, status_revision: 2 }] });
  // One second past the end of the status. It lapses without a request from her, and the lapse
  // counts as a new revision, from 2 to 3.
  passSeconds(61);
  expect(await batch()).toMatchObject({ statuses: [{ kind: "available", online: true, status_revision: 3 }] });
});
