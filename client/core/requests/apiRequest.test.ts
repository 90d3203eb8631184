import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { setSessionRecoverySnapshot } from "../recovery/sessionRecovery.ts";
import { beginRecovery, type StubbedRequest, stubServer, tokenOf } from "../testing/stubServer.ts";
import { apiRequest, type ApiRequestOptions } from "./apiRequest.ts";
import { ApiRequestError } from "./ApiRequestError.ts";
import { configureAuthRuntime } from "./authRuntime.ts";
import { RATE_LIMITED_TEXT } from "./failureTexts.ts";
import { registerRequestTracker } from "./requestTracker.ts";
import { retryTransientRequest } from "./retryTransientRequest.ts";
import { onTermsAcceptanceRequired } from "./termsEvent.ts";

const ANNA = tokenOf("anna");
const ANNA_RENEWED = tokenOf("anna", 2);
const BORIS = tokenOf("boris");
const UNAUTHORIZED = { status: 401 };
const RECOVERY_TEXT = "Подтвердите корпоративный вход, чтобы продолжить.";

let server: ReturnType<typeof stubServer>;

beforeEach(() => {
  vi.useFakeTimers();
  server = stubServer();
});
afterEach(() => {
  expect(vi.getTimerCount(), "timers that outlive their request").toBe(0);
  vi.useRealTimers();
  registerRequestTracker(null);
});

const settle = () => vi.advanceTimersByTimeAsync(0);
const outcomeOf = (path: string, options?: ApiRequestOptions) =>
  apiRequest(path, options).catch((error: unknown) => error);
const post = (options?: ApiRequestOptions) =>
  outcomeOf("/v1/notes", { method: "POST", token: ANNA, body: {}, ...options });

function signIn(token: string) {
  const renewal = Promise.withResolvers<string>();
  const session = { token, renewal, refreshAccessToken: vi.fn(() => renewal.promise), onAuthFailure: vi.fn() };
  configureAuthRuntime({ ...session, getAccessToken: () => session.token });
  return session;
}

async function refuseNext() {
  (await server.next()).answer({ code: "token_expired" }, UNAUTHORIZED);
  await settle();
}

describe("what is sent", () => {
  test.each([
    [{ protocol: "https:", hostname: "chat.example" }, undefined, "/v1/x", null],
    [{ protocol: "http:", hostname: "localhost" }, undefined, "/api/v1/x", null],
    [{ protocol: "app:", hostname: "renderer" }, undefined, "/api/v1/x", "15001"],
    [{ protocol: "app:", hostname: "renderer" }, " http://127.0.0.1:9/api ", "http://127.0.0.1:9/api/v1/x", "15001"],
  ])("on %o with the bridge %s", async (location, apiBaseUrl, url, announcedTimeout) => {
    vi.stubGlobal("location", location);
    vi.stubGlobal("velmoDesktop", apiBaseUrl && { apiBaseUrl });
    const outcomes = [outcomeOf("/v1/x", { timeoutMs: 15_001 }), outcomeOf("/v1/x")];
    const sent = server.requests.map((request) => [request.url, request.headers.get("X-Velmo-Bridge-Timeout-Ms")]);
    expect(sent).toEqual([
      [url, announcedTimeout],
      [url, null],
    ]);
    for (const request of server.requests) request.answer("");
    expect(await Promise.all(outcomes)).toEqual([{}, {}]);
  });

  test("a form keeps its own content type, and the caller's headers replace the defaults", async () => {
    const outcomes = [
      post({ body: new FormData() }),
      post({ token: undefined, headers: { "content-type": "text/csv" } }),
    ];
    expect(server.requests.map(({ headers }) => Object.fromEntries(headers))).toEqual([
      { authorization: `Bearer ${ANNA}` },
      { "content-type": "text/csv" },
    ]);
    for (const request of server.requests) request.answer({});
    await Promise.all(outcomes);
  });

  test.each(["//evil.example/x", "/\\evil.example/x", "/\t/evil.example/x", "https://evil.example/x", "@evil.example"])(
    "no token leaves for %j",
    async (path) => {
      expect(await outcomeOf(path, { token: ANNA })).toBeInstanceOf(Error);
      expect(server.requests).toEqual([]);
    },
  );
});

describe("an expired token", () => {
  test("is renewed once for all who meet it, and each request is repeated once", async () => {
    const session = signIn(ANNA);
    const outcomes = [post({ body: { n: 1 } }), post({ body: { n: 2 } })];
    await refuseNext();
    await refuseNext();
    session.renewal.resolve(ANNA_RENEWED);
    const [first, second] = [await server.next(), await server.next()];
    expect([first.headers.get("Authorization"), first.init.body]).toEqual([`Bearer ${ANNA_RENEWED}`, '{"n":1}']);
    first.answer({ saved: true });
    second.answer({}, UNAUTHORIZED);
    expect(await Promise.all(outcomes)).toMatchObject([{ saved: true }, UNAUTHORIZED]);
    expect(session.refreshAccessToken).toHaveBeenCalledOnce();
    expect(session.onAuthFailure).not.toHaveBeenCalled();
  });

  test("is replaced without a renewal when the session has a newer one already", async () => {
    const session = signIn(ANNA_RENEWED);
    const outcome = post();
    await refuseNext();
    const repeated = await server.next();
    repeated.answer({ saved: true });
    expect(await outcome).toEqual({ saved: true });
    expect(repeated.headers.get("Authorization")).toBe(`Bearer ${ANNA_RENEWED}`);
    expect(session.refreshAccessToken).not.toHaveBeenCalled();
  });

  test.each(["before the refusal", "during the renewal"])(
    "is never replaced by that of a user who signed in %s",
    async (when) => {
      const session = signIn(ANNA);
      const outcome = post();
      if (when === "before the refusal") session.token = BORIS;
      await refuseNext();
      session.token = BORIS;
      session.renewal.resolve(BORIS);
      await settle();
      expect(server.requests).toHaveLength(1);
      expect(await outcome).toMatchObject(UNAUTHORIZED);
      expect(session.onAuthFailure).not.toHaveBeenCalled();
    },
  );

  test.each([{ token: undefined }, { retryOnUnauthorized: false }])("is left alone with %o", async (options) => {
    const session = signIn(ANNA);
    const outcome = post(options);
    await refuseNext();
    expect(session.refreshAccessToken).not.toHaveBeenCalled();
    expect(await outcome).toMatchObject(UNAUTHORIZED);
  });

  test.each([
    ["a refusal", new ApiRequestError(401, "revoked", ""), ANNA, "token_expired", 1],
    ["a refusal after another sign-in", new ApiRequestError(401, "revoked", ""), BORIS, "token_expired", 0],
    ["a server error", new ApiRequestError(503, "overloaded", ""), ANNA, "overloaded", 0],
    ["a lost network", Object.assign(new TypeError("Failed to fetch"), { code: "offline" }), ANNA, "offline", 0],
  ])("ends the session only when the renewal fails for good: %s", async (_, failure, tokenThen, code, signOuts) => {
    const session = signIn(ANNA);
    const outcome = post();
    await refuseNext();
    session.token = tokenThen;
    session.renewal.reject(failure);
    expect(await outcome).toMatchObject({ code });
    expect(session.onAuthFailure).toHaveBeenCalledTimes(signOuts);
  });

  test("counts as one failed and one new request for the tracker", async () => {
    const reports: string[] = [];
    registerRequestTracker((path) => (outcome) => reports.push(`${path} ${outcome}`));
    signIn(ANNA_RENEWED);
    const outcome = post();
    await refuseNext();
    (await server.next()).answer({});
    await outcome;
    expect(reports).toEqual(["/v1/notes failed", "/v1/notes success"]);
  });
});

describe("an interruption", () => {
  // Each brings a request to one of its waits, and returns what would let it go on.
  const waits: Record<string, (request: StubbedRequest, session: ReturnType<typeof signIn>) => () => void> = {
    "for the answer": (request) => () => request.answer({ saved: true }),
    "for the body": (request) => request.answerSlowly().bind(null, { saved: true }),
    "for the body of a refusal": (request) => request.answerSlowly(UNAUTHORIZED).bind(null, {}),
    "for the renewal": (request, session) => {
      request.answer({}, UNAUTHORIZED);
      return () => session.renewal.resolve(ANNA_RENEWED);
    },
  };

  test.each(Object.entries(waits))("by the caller, waiting %s, ends the request at once", async (_, reach) => {
    const session = signIn(ANNA);
    const caller = new AbortController();
    const outcome = post({ signal: caller.signal });
    reach(await server.next(), session);
    await settle();
    caller.abort("left the screen");
    expect(await outcome).toBe("left the screen");
    session.renewal.resolve(ANNA_RENEWED);
    await settle();
    expect(server.requests).toHaveLength(1);
  });

  test.each(Object.entries(waits))(
    "by a recovery that came and went, waiting %s, voids the answer",
    async (_, reach) => {
      const session = signIn(ANNA);
      const outcome = post();
      const goOn = reach(await server.next(), session);
      await settle();
      beginRecovery();
      setSessionRecoverySnapshot(null);
      goOn();
      expect(await outcome).toMatchObject({ message: RECOVERY_TEXT });
      expect(server.requests).toHaveLength(1);
    },
  );

  test.each(Object.entries(waits).slice(0, 3))("by the time-out, waiting %s, is named as such", async (_, reach) => {
    const outcome = post();
    reach(await server.next(), signIn(ANNA));
    await vi.advanceTimersByTimeAsync(15_000);
    expect(await outcome).toEqual(new Error("Request to /v1/notes timed out"));
  });

  test("that came first sends nothing", async () => {
    expect(await post({ signal: AbortSignal.abort("too late") })).toBe("too late");
    beginRecovery();
    expect(await post()).toMatchObject({ message: RECOVERY_TEXT });
    expect(server.requests).toEqual([]);
  });
});

describe("a failed answer", () => {
  test.each<[unknown, ResponseInit, Partial<ApiRequestError>]>([
    [
      { code: "invalid_otp", message: "wrong" },
      { status: 400 },
      { code: "invalid_otp", message: "Неверный код подтверждения." },
    ],
    [{ code: "toString", message: " Чат закрыт. " }, { status: 403 }, { code: "toString", message: "Чат закрыт." }],
    [{ message: "API /v1/conversations failed" }, { status: 500 }, { message: "v1/chats/7: conversations failed" }],
    [{ error: " no such chat " }, { status: 404 }, { code: "request_failed", message: "no such chat" }],
    [null, { status: 400 }, { code: "request_failed", message: "Request failed with status 400" }],
    [
      { code: 7, message: {}, error: [] },
      { status: 400 },
      { code: "request_failed", message: "Request failed with status 400" },
    ],
    ["<html>Bad Gateway</html>", { status: 502 }, { message: "Request failed with status 502" }],
    [
      { code: "otp_limit_reached", retry_after_seconds: 9, available_channels: ["vk"] },
      { status: 429 },
      { code: "otp_limit_reached", message: RATE_LIMITED_TEXT, retryAfterSeconds: 9, availableChannels: ["vk"] },
    ],
    [
      { retry_after_seconds: 9 },
      { status: 429, headers: { "Retry-After": "0" } },
      { code: "otp_resend_not_ready", retryAfterSeconds: 0 },
    ],
  ])("%j with %j", async (body, init, expected) => {
    const outcome = outcomeOf("/v1/chats/7?limit=5");
    (await server.next()).answer(body, init);
    expect(await outcome).toBeInstanceOf(ApiRequestError);
    expect(await outcome).toMatchObject({ status: init.status, ...expected });
  });

  test("that asks for the terms raises the gate, and no other 428 does", async () => {
    const gate = vi.fn();
    const stop = onTermsAcceptanceRequired(gate);
    for (const code of ["forward_confirmation_required", "terms_acceptance_required"]) {
      const outcome = post();
      (await server.next()).answer({ code }, { status: 428 });
      await outcome;
    }
    stop();
    expect(gate).toHaveBeenCalledOnce();
  });

  const APP_PAGE = `<!DOCTYPE html><html><link href='/velmo-favicon.png' rel="icon"><div id="root"> </div>
    <script type="module" crossorigin src="/assets/index-a_1.js"></script>`;

  test.each([
    ["/v1/x", "  ", { message: "Server returned a non-JSON response" }],
    [
      "/v1/x",
      "<html><style>p{}</style><p>Wi-Fi</p><p>login",
      { message: "API /v1/x returned HTML instead of JSON: Wi-Fi login" },
    ],
    ["/v1/x", APP_PAGE, { message: "API /v1/x returned HTML instead of JSON" }],
    ["/.well-known/velmo", APP_PAGE, { name: "LegacyLoginDiscoveryUnavailable" }],
    ["/.well-known/velmo", APP_PAGE.replace("velmo-favicon", "portal"), { name: "Error" }],
    ["/.well-known/velmo", APP_PAGE.padEnd(65_537), { name: "Error" }],
  ])("that is no JSON: %s, case %#", async (path, text, expected) => {
    const outcome = outcomeOf(path);
    const request = await server.next();
    request.answer(text, { headers: { "Content-Type": "text/html; charset=utf-8" } });
    expect(await outcome).toMatchObject(expected);
    expect(request.init.redirect).toBe(path === "/v1/x" ? "follow" : "error");
  });

  test.each([
    [new ApiRequestError(503, "", ""), 3],
    [new ApiRequestError(409, "", ""), 1],
    [new ApiRequestError(429, "", "", { retryAfterSeconds: 60 }), 1],
  ])("is tried again only while that may help: %#", async (failure, tries) => {
    const operation = vi.fn(() => Promise.reject(failure));
    const outcome = retryTransientRequest(operation).catch((error: unknown) => error);
    await vi.runAllTimersAsync();
    expect(await outcome).toBe(failure);
    expect(operation).toHaveBeenCalledTimes(tries);
  });
});
