/*
 * Plays the API server in memory. `fetch` turns each call into a `SentRequest`, records it, checks
 * its access token and picks an answer: an override for every route, then one for this route, then
 * the default, then a 404. `issue` feeds the two token maps that the defaults read, so a sign-in,
 * a refresh and a profile request fit together. Tests steer it through `answer`, `hold` and
 * `settings`, and look at the recorded requests afterwards.
 */
import type { JsonRecord } from "../../records/json.ts";
import type { AuthSession, CurrentDevice } from "../../records/session.ts";
import type { UserProfile } from "../../records/user.ts";

export interface SentRequest {
  /** Method and path, such as "POST /v1/auth/refresh". */
  route: string;
  token: string;
  body: JsonRecord;
}

/** Returns a record, a `Response` or a promise of either; throwing is a network failure. */
export type Answer = (request: SentRequest) => unknown;

export const ANNA = person("anna", "Анна");
export const BORIS = person("boris", "Борис");
export const TOKEN_LIFE_MS = 900_000;

/**
 * Gives back a function, so that each request gets a `Response` of its own. A body can be read
 * only once, and a shared one would fail on the second request.
 */
export const refusal = (status: number, code = "refused", details: JsonRecord = {}) => {
  return () => Response.json({ code, ...details }, { status });
};

export const offline: Answer = () => {
  throw new TypeError("Failed to fetch");
};

/** Stands in for `fetch`: knows logins whose refresh token works once, and answers the rest as it is told. */
export function createScriptedServer() {
  const requests: SentRequest[] = [];
  const overrides = new Map<string, Answer>();
  const logins = new Map<string, { user: UserProfile; id: string }>();
  const usersByToken = new Map<string, UserProfile>();
  const device: CurrentDevice = { device_id: "device", appearance: "system", light_theme: "mint" };
  /** `aheadMs`: of the client's clock. */
  const settings = { tokenLifeMs: TOKEN_LIFE_MS, aheadMs: 0 };
  let serial = 0;

  // The default id takes a number before the tokens do. The first call makes `login-1` with
  // `refresh-2`, and refreshing it keeps `login-1` but hands out `refresh-3`.
  function issue(user: UserProfile, id = `login-${++serial}`) {
    // `exp` counts in seconds, so a life of 900,000 ms ends 900 seconds from now.
    const claims = { sub: user.id, session_id: id, exp: (Date.now() + settings.tokenLifeMs) / 1000 };
    const tokens = {
      access_token: `h.${btoa(JSON.stringify(claims))}.${++serial}`,
      refresh_token: `refresh-${serial}`,
    };
    logins.set(tokens.refresh_token, { user, id });
    usersByToken.set(tokens.access_token, user);
    return { ...tokens, user, current_device: device };
  }

  const defaults: Record<string, Answer> = {
    "POST /v1/auth/refresh": ({ body }) => {
      // Looked up and then deleted, which makes the refresh token good for one use. A second try
      // finds no login and gets 401. The access token issued with it keeps working.
      const login = logins.get(String(body.refresh_token));
      logins.delete(String(body.refresh_token));
      return login ? issue(login.user, login.id) : refusal(401)();
    },
    "POST /v1/auth/logout": ({ body }) => ({ ended: logins.delete(String(body.refresh_token)) }),
    "POST /v1/auth/devices": () => ({}),
    "GET /v1/profile/me": ({ token }) => ({ user: usersByToken.get(token), current_device: device }),
    "GET /v1/contacts/book": () => ({ contacts: [] }),
    "GET /v1/policies/current": () => ({ terms_version: "1", terms_accepted: true }),
  };

  async function respond(request: SentRequest, answer: Answer | undefined): Promise<Response> {
    const reply = await (answer ?? refusal(404))(request);
    const response = reply instanceof Response ? reply : Response.json(reply);
    // Dates the reply by the server's own clock, which `aheadMs` moves away from the client's.
    // With 60,000 the header reads one minute ahead.
    response.headers.set("Date", new Date(Date.now() + settings.aheadMs).toUTCString());
    return response;
  }

  /** Answers the route ("*" for all) this way until the returned function is called. */
  function answer(route: string, reply: Answer): () => void {
    overrides.set(route, reply);
    return () => void overrides.delete(route);
  }

  return {
    /** A sign-in reply for this user. */
    issue,
    settings,
    answer,
    sent: (route: string) => requests.filter((request) => request.route === route),
    routes: () => requests.map((request) => request.route),
    // Logins stay, so the next request gets 401 but a refresh still succeeds. After `revokeAll`
    // the refresh is refused too.
    expireAccessTokens: () => usersByToken.clear(),

    revokeAll() {
      usersByToken.clear();
      logins.clear();
    },

    session(user: UserProfile, fields: Partial<AuthSession> = {}): AuthSession {
      const { access_token, refresh_token } = issue(user);
      return { accessToken: access_token, refreshToken: refresh_token, user, currentDevice: device, ...fields };
    },

    /** The route does its work at once, but its answers wait for the returned function. */
    hold(route: string): () => void {
      const gate = Promise.withResolvers<void>();
      // Taken before the override is set, otherwise the held route would end up calling itself.
      const usual = overrides.get(route) ?? defaults[route];
      // `respond` runs before the wait, so a held refresh has already used up its token while the
      // client still waits for the reply.
      answer(route, (request) => respond(request, usual).then((reply) => gate.promise.then(() => reply)));
      return () => {
        if (usual) answer(route, usual);
        gate.resolve();
      };
    },

    async fetch(address: string, { method, headers, body }: RequestInit): Promise<Response> {
      // The route loses whatever stands before `/v1/` or `/.well-known/`, and the query as well: a
      // GET of `/v1/profile/me?full=1` is recorded as `GET /v1/profile/me`.
      const request = {
        route: `${method} ${address.replace(/^.*?(?=\/v1\/|\/\.well-known\/)/, "").split("?")[0]}`,
        token: new Headers(headers).get("Authorization")?.replace("Bearer ", "") ?? "",
        body: typeof body === "string" ? (JSON.parse(body) as JsonRecord) : {},
      };
      requests.push(request);
      // Comes before the token check, so with `offline` set for "*" even a request with an expired
      // token fails as a network error and not with 401.
      if (overrides.has("*")) return respond(request, overrides.get("*"));
      if (request.token && !usersByToken.has(request.token)) return refusal(401)();
      return respond(request, overrides.get(request.route) ?? defaults[request.route]);
    },
  };
}

function person(id: string, first_name: string): UserProfile {
  return { id, first_name, last_name: "Иванова", profile_completed_at: "2026-01-01T00:00:00Z" };
}
