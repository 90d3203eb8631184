import { describe, expect, test, vi } from "vitest";
import { callDiagnosticsFeature } from "../../calls/engine/diagnostics/feature.ts";
import { HAS_LEFTOVERS_KEY } from "../../calls/engine/diagnostics/outbox/leftovers.ts";
import { diagnosticsOutbox, registerDiagnosticsEngine } from "../../core/calls/diagnosticsBinding.ts";
import { apiGetOwnProfile } from "../../core/endpoints/profile.ts";
import { getSessionRecoverySnapshot } from "../../core/recovery/sessionRecovery.ts";
import { writeOfflineCache } from "../../core/storage/offlineCache.ts";
import { realtimeLink } from "../../frame/realtime/realtimeLink.ts";
import { contactBook } from "../contacts/contactBook.ts";
import { currentLogin, loginSignal } from "../login.ts";
import { watchSessionEnd } from "../record/sessionStore.ts";
import { currentSession, isSignedIn } from "../sessionState.ts";
import { signInForm } from "../signIn/signInForm.ts";
import { signInHandlers } from "../signIn/signInHandlers.ts";
import { areTermsAccepted, termsState } from "../terms/termsState.ts";
import { KEYRING_LOCKED } from "../testing/memoryHost.ts";
import { ANNA, BORIS, offline, refusal, TOKEN_LIFE_MS } from "../testing/scriptedServer.ts";
import { createSessionRig, passTime, settle } from "../testing/sessionRig.ts";
import { SESSION_EXPIRED, SIGNED_OUT } from "./signOut.ts";
import { refreshAccessToken } from "./tokenRefresh.ts";

const REFRESH = "POST /v1/auth/refresh";
const PROFILE = "GET /v1/profile/me";
const CONTACTS = "GET /v1/contacts/book";
const POLICY = "GET /v1/policies/current";

async function signedIn({ desktop = false, corporateLogin = false } = {}) {
  const rig = createSessionRig({ desktop });
  const stop = rig.server.answer(CONTACTS, () => ({ contacts: [{ contact_user_id: "x", display_name: "Мама" }] }));
  await rig.start(rig.server.session(ANNA, { corporateLogin }));
  stop();
  const token = () => currentSession(rig.app)?.accessToken ?? "";
  return {
    ...rig,
    token,
    request: () => apiGetOwnProfile(token()).catch(() => "failed"),
    contactIds: () => Object.keys(rig.app.slice(contactBook).get().contactsByUserId),
  };
}

describe("start", () => {
  test("moves an old local copy into the host, and has nothing wait that needn't", async () => {
    const { app, server, host, storage, start, state } = createSessionRig({ desktop: true });
    const saved = server.session(ANNA);
    storage.set("velmo.auth.session", JSON.stringify({ ...saved, unknown: 1 }));
    const release = server.hold(PROFILE);
    await start();
    expect(state().sessionCheckState).toBe("checking");
    expect(server.routes()).toEqual(expect.arrayContaining([CONTACTS, POLICY]));
    release();
    await settle();
    expect(isSignedIn(app) && areTermsAccepted(app)).toBe(true);
    expect(host.session).toMatchObject({ accessToken: host.token, unknown: 1 });
    expect(host.token).not.toBe(saved.accessToken);
    expect(storage.has("velmo.auth.session")).toBe(false);
  });

  test("a reloaded page does not sign its user out of the host while the session is being restored", async () => {
    const { server, host, start } = createSessionRig({ desktop: true });
    host.token = "of the page before";
    const release = server.hold(REFRESH);
    await start(server.session(ANNA));
    expect(host.token).toBe("of the page before");
    server.revokeAll();
    release();
    await settle();
    expect(host.token).toBe("");
  });

  test.each([
    ["no network", REFRESH, offline, true],
    ["a broken server", REFRESH, refusal(500), true],
    ["a broken profile after the tokens were renewed", PROFILE, refusal(503), true],
    ["a bad request", REFRESH, refusal(400), false],
    ["a revoked session", REFRESH, refusal(401), false],
    ["a blocked account", PROFILE, refusal(403), false],
  ])("%s: the session is kept only if a later try can work", async (_name, route, answer, kept) => {
    const { app, server, start, state, stored, forgotten } = createSessionRig();
    server.answer(route, answer);
    await start(server.session(ANNA));
    expect(state().sessionCheckState).toBe("ready");
    expect([isSignedIn(app), stored() !== null, forgotten]).toEqual([kept, kept, kept ? [] : [ANNA.id]]);
  });

  test("a locked keyring is reported, and a damaged copy is no session", async () => {
    const { app, host, storage, start, state, forgotten } = createSessionRig({ desktop: true });
    host.refusesRead = true;
    await start();
    expect(state()).toMatchObject({ sessionCheckState: "ready", authStep: "phone", errorText: KEYRING_LOCKED });
    app.stop();
    host.refusesRead = false;
    storage.set("velmo.auth.session", '{"accessToken":"t"}');
    await start();
    expect(state()).toMatchObject({ sessionCheckState: "ready", session: null, errorText: "" });
    expect([storage.has("velmo.auth.session"), forgotten]).toEqual([false, []]);
  });

  test.each([PROFILE, REFRESH])("new terms at %s keep the session, and the start goes on after them", async (route) => {
    const { app, server, start, state, forgotten } = createSessionRig();
    const open = server.answer(route, refusal(428, "terms_acceptance_required"));
    server.answer(POLICY, () => ({ terms_version: "2", terms_accepted: false }));
    server.answer("POST /v1/policies/accept", () => ({ terms_version: "2", terms_accepted: true }));
    await start(server.session(ANNA));
    expect(state()).toMatchObject({ sessionCheckState: "ready", signInCompletion: { awaitsTerms: true } });
    expect([state().session?.user.id, app.slice(termsState).get().termsPolicy?.terms_version]).toEqual([ANNA.id, "2"]);
    open();
    await app.do.terms.acceptTerms();
    await settle();
    expect([isSignedIn(app), state().signInCompletion, forgotten]).toEqual([true, null, []]);
  });

  test("a server that refuses even the terms until they are accepted is not asked in a loop", async () => {
    const { server, start } = createSessionRig();
    server.answer(POLICY, refusal(428, "terms_acceptance_required"));
    await start(server.session(ANNA));
    const asked = server.sent(POLICY).length;
    await settle();
    expect(server.sent(POLICY)).toHaveLength(asked);
  });

  test("while a silent server keeps the terms to itself, those accepted in an earlier run hold", async () => {
    const { app, server, start } = createSessionRig({ desktop: true });
    writeOfflineCache(ANNA.id, { policy: { terms_version: "1", terms_accepted: true } });
    server.answer(REFRESH, offline);
    server.hold(POLICY);
    await start(server.session(ANNA));
    expect([isSignedIn(app), areTermsAccepted(app)]).toEqual([true, true]);
  });

  test("whose profile can't be loaded still takes the new terms that come after that", async () => {
    const { app, server, start } = createSessionRig({ desktop: true });
    writeOfflineCache(ANNA.id, { policy: { terms_version: "1", terms_accepted: true } });
    server.answer(PROFILE, refusal(503));
    server.answer(POLICY, () => ({ terms_version: "2", terms_accepted: false }));
    const release = server.hold(POLICY);
    await start(server.session(ANNA));
    expect(areTermsAccepted(app)).toBe(true);
    release();
    await settle();
    expect(areTermsAccepted(app)).toBe(false);
  });

  test("without a network asks for the terms as soon as there is one", async () => {
    const { app, server, start } = createSessionRig();
    const reconnect = server.answer("*", offline);
    await start(server.session(ANNA));
    reconnect();
    window.dispatchEvent(new Event("online"));
    await settle();
    expect(areTermsAccepted(app)).toBe(true);
  });

  test("without a network registers the device and reads the profile with the first connection, once", async () => {
    const { app, server, start } = createSessionRig({ desktop: true });
    writeOfflineCache(ANNA.id, { policy: { terms_version: "1", terms_accepted: true } });
    const reconnect = server.answer("*", offline);
    await start(server.session(ANNA));
    reconnect();
    for (const realtimeState of ["connected", "fallback", "connected"] as const) {
      app.slice(realtimeLink).set({ realtimeState });
      await settle();
    }
    expect([server.sent("POST /v1/auth/devices").length, server.sent(PROFILE).length]).toEqual([1, 1]);
  });

  test("diagnostics left from an earlier run go out after a restore, and after each sign-in", async () => {
    const flush = vi.fn(async () => {});
    const outbox = { flush, enqueue: async () => {}, clear() {} };
    const { app, server, storage, start } = createSessionRig({ features: [callDiagnosticsFeature] });
    registerDiagnosticsEngine({ createOutbox: () => outbox, createSender: () => async () => {} });
    diagnosticsOutbox();
    storage.set(HAS_LEFTOVERS_KEY, "1");
    await start(server.session(ANNA));
    await vi.waitFor(() => expect(flush).toHaveBeenCalled(), 10_000);
    await app.do.session.signOut();
    flush.mockClear();
    await app.do.session.storeNewSession(server.issue(BORIS));
    await vi.waitFor(() => expect(flush).toHaveBeenCalled(), 10_000);
  });

  test("a sign-in whose profile can't be loaded stays saved, and a retry finishes it", async () => {
    const { app, server, start, state, stored } = createSessionRig();
    await start();
    const mend = server.answer(PROFILE, offline);
    await app.do.session.storeNewSession(server.issue({ id: "new" }));
    expect([state().signInCompletion?.pending, stored()?.user.id]).toEqual([false, "new"]);
    mend();
    await app.do.session.retrySignInCompletion();
    expect(state()).toMatchObject({ signInCompletion: null, authStep: "profile" });
  });
});

describe("tokens", () => {
  test("are renewed a minute ahead, and once for all requests that meet an expired one", async () => {
    const { server, request, token, stored } = await signedIn();
    await passTime(TOKEN_LIFE_MS - 61_000);
    expect(server.sent(REFRESH)).toHaveLength(1);
    await passTime(1000);
    expect(server.sent(REFRESH)).toHaveLength(2);
    server.expireAccessTokens();
    expect(await Promise.all([request(), request()])).not.toContain("failed");
    expect(server.sent(REFRESH)).toHaveLength(3);
    expect(stored()?.accessToken).toBe(token());
  });

  test("that new terms keep from being renewed cost no session", async () => {
    const { app, server, request, forgotten } = await signedIn();
    const open = server.answer(REFRESH, refusal(428, "terms_acceptance_required"));
    server.answer(POLICY, () => ({ terms_version: "2", terms_accepted: false }));
    await passTime(TOKEN_LIFE_MS - 60_000);
    expect([isSignedIn(app), areTermsAccepted(app)]).toEqual([true, false]);
    server.expireAccessTokens();
    expect(await request()).toBe("failed");
    open();
    expect([await request(), isSignedIn(app), forgotten]).toEqual([expect.any(Object), true, []]);
  });

  test("that look expired on arrival are renewed at once, but not in a loop", async () => {
    const { server, start } = createSessionRig();
    server.settings.tokenLifeMs = -1000;
    await start(server.session(ANNA));
    for (let second = 0; second < 10; second++) await passTime(1000);
    expect(server.sent(REFRESH)).toHaveLength(2);
  });

  test("an hour without network costs neither the session nor the accepted terms", async () => {
    const { app, server, token, forgotten } = await signedIn();
    const before = token();
    const reconnect = server.answer("*", offline);
    app.do.session.updateSession((session) => ({ ...session, muteNewPublicSpaceGroups: true }));
    for (let minute = 0; minute < 60; minute++) await passTime(60_000);
    expect([isSignedIn(app), areTermsAccepted(app), forgotten]).toEqual([true, true, []]);
    reconnect();
    await passTime(30_000);
    expect([before, ""]).not.toContain(token());
  });

  test("that a locked keyring refuses stay in use, and are saved when it opens", async () => {
    const { app, host, token } = await signedIn({ desktop: true });
    host.refusesRead = host.refusesWrite = true;
    await refreshAccessToken(app);
    await refreshAccessToken(app);
    expect(host.session?.accessToken).not.toBe(token());
    host.refusesRead = host.refusesWrite = false;
    await passTime(15_000);
    expect([isSignedIn(app), host.session?.accessToken]).toEqual([true, token()]);
  });

  test("survive a profile answer that was asked for before they changed", async () => {
    const { app, server, stored } = await signedIn();
    const release = server.hold(PROFILE);
    const loading = app.do.session.refreshOwnProfile();
    const renewed = await refreshAccessToken(app);
    release();
    await loading;
    expect([currentSession(app)?.accessToken, stored()?.accessToken]).toEqual([renewed, renewed]);
  });
});

describe("end", () => {
  test("a revocation leaves nothing in memory or on the device", async () => {
    const { app, server, request, state, stored, forgotten, contactIds } = await signedIn();
    const login = loginSignal(app);
    server.revokeAll();
    await request();
    expect(login.aborted).toBe(true);
    expect(state()).toMatchObject({ session: null, authStep: "phone", statusText: SESSION_EXPIRED });
    expect([stored(), contactIds(), forgotten]).toEqual([null, [], [ANNA.id]]);
  });

  test("neither a notice nor the typed number of the last person is left for the next", async () => {
    const { app, server, state } = await signedIn();
    app.do.session.forceSignOut(SESSION_EXPIRED);
    app.resource(signInHandlers).changePhone("+79990000001");
    await app.do.session.storeNewSession(server.issue(ANNA));
    app.do.status.setNotice("Сообщение переслано в «Зарплаты»");
    app.do.session.forceSignOut(SESSION_EXPIRED);
    expect([state().notice, app.slice(signInForm).get().phoneInput]).toEqual([null, "+7"]);
  });

  test("a refused corporate session is wiped for its recovery and keeps its local data", async () => {
    const { server, host, request, forgotten, state } = await signedIn({ desktop: true, corporateLogin: true });
    server.revokeAll();
    await request();
    await settle();
    expect(getSessionRecoverySnapshot()).toMatchObject({ phase: "ready", recovery: { source: { refreshToken: "" } } });
    expect([host.session, host.token, state().session, forgotten]).toEqual([null, "", null, []]);
  });

  test.each([false, true])(
    "a sign-out isn't overtaken by its own revocation (corporate: %s)",
    async (corporateLogin) => {
      const { app, server, request, state, token, contactIds, forgotten } = await signedIn({ corporateLogin });
      const [login, work] = [loginSignal(app), currentLogin(app)];
      await refreshAccessToken(app);
      expect([login.aborted, work?.isCurrent()]).toEqual([false, true]);
      let ended = false;
      const stopWatching = watchSessionEnd(token(), () => (ended = true));
      const release = server.hold("POST /v1/auth/logout");
      const signingOut = app.do.session.signOut();
      expect([ended, login.aborted, work?.isCurrent()]).toEqual([true, true, false]);
      stopWatching();
      server.revokeAll();
      await request();
      app.do.session.forceSignOut("Этот сеанс завершён. Войдите снова.");
      release();
      await signingOut;
      expect(state()).toMatchObject({ session: null, statusText: SIGNED_OUT, busy: false });
      expect([getSessionRecoverySnapshot(), contactIds(), forgotten]).toEqual([null, [], [ANNA.id]]);
    },
  );

  test("a sign-out finishes on screen when both the server and the keyring refuse", async () => {
    const { app, server, host, state, contactIds } = await signedIn({ desktop: true });
    server.answer("*", offline);
    host.refusesWrite = true;
    await app.do.session.signOut();
    await settle();
    expect(state()).toMatchObject({ session: null, authStep: "phone", busy: false, errorText: KEYRING_LOCKED });
    expect([contactIds(), host.token, areTermsAccepted(app)]).toEqual([[], "", false]);
  });

  test("answers that come after the sign-out change nothing", async () => {
    const { app, server, token, state, stored, contactIds } = await signedIn();
    server.answer(CONTACTS, () => ({ contacts: [{ contact_user_id: "late" }] }));
    const held = [CONTACTS, POLICY, REFRESH].map((route) => server.hold(route));
    const late = [app.do.contacts.loadContacts(token()), app.do.terms.loadTermsPolicy(), refreshAccessToken(app)];
    await app.do.session.signOut();
    for (const release of held) release();
    await Promise.allSettled(late);
    expect([state().session, stored(), contactIds(), areTermsAccepted(app)]).toEqual([null, null, [], false]);
  });
});

describe("another window", () => {
  test.each([true, false])("renews the tokens, and this one goes on with them (told: %s)", async (announced) => {
    const { app, server, stored, otherWindowStores, request, token } = await signedIn();
    const mine = stored() ?? expect.fail();
    server.expireAccessTokens();
    const body = JSON.stringify({ refresh_token: mine.refreshToken });
    const pair = await (await server.fetch("/v1/auth/refresh", { method: "POST", body })).json();
    await otherWindowStores(
      { ...mine, accessToken: pair.access_token, refreshToken: pair.refresh_token },
      { announced },
    );
    expect(await request()).not.toBe("failed");
    expect([isSignedIn(app), token()]).toEqual([true, pair.access_token]);
  });

  test("signs out and someone else in; this one follows, and never deletes the newcomer's session", async () => {
    const { app, server, stored, state, otherWindowStores, contactIds } = await signedIn();
    await otherWindowStores(server.session(BORIS), { announced: false });
    app.do.session.forceSignOut(SESSION_EXPIRED);
    await otherWindowStores(stored());
    expect([isSignedIn(app), state().session?.user.id, contactIds()]).toEqual([true, BORIS.id, []]);
    await otherWindowStores(null);
    expect([state().session, state().statusText, app.account]).toEqual([null, SIGNED_OUT, null]);
  });
});

test("an unknown name is looked for at once and twice more, until it has come", async () => {
  const { app, server } = await signedIn();
  const loads = () => server.sent(CONTACTS).length - 1;
  for (const userId of ["x", "stranger", "stranger"]) app.do.contacts.ensureContactKnown(userId);
  await settle();
  expect(loads()).toBe(1);
  server.answer(CONTACTS, () => ({ contacts: [{ contact_user_id: "stranger", display_name: "Сосед" }] }));
  await passTime(1500);
  await passTime(60_000);
  expect(loads()).toBe(2);
});
