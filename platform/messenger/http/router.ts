import type { User } from "../organisation.ts";
import type { RequestBody } from "./requestBody.ts";
import { routeMatcher, type RouteMatcher } from "./routePattern.ts";

export interface PublicRequest {
  /** The origin under which the client reached this server. */
  origin: string;
  /** Unchecked, and empty without one: for the few routes that serve both the signed-in and others. */
  accessToken: string;
  param(name: string): string;
  query: URLSearchParams;
  body: RequestBody;
}

export interface Caller {
  user: User;
  sessionId: string;
  deviceId: string;
}

export type SignedRequest = PublicRequest & Caller;

/** Returns the JSON of the answer or a `Reply`, or throws a `Refusal`. */
type Handler<Request> = (request: Request) => unknown;

export type Route =
  | { access: "public"; handle: Handler<PublicRequest> }
  | { access: "token" | "terms"; handle: Handler<SignedRequest>; takesLargeFiles?: boolean };

export interface Router {
  /** For a signed-in user who has accepted the current terms. */
  route(pattern: string, handle: Handler<SignedRequest>): void;
  /** The same for a form whose files may be too large for the memory: they are in the store when it runs. */
  uploadRoute(pattern: string, handle: Handler<SignedRequest>): void;
  /** For any signed-in user: what the client needs on its way to the terms. */
  routeBeforeTerms(pattern: string, handle: Handler<SignedRequest>): void;
  publicRoute(pattern: string, handle: Handler<PublicRequest>): void;
  findRoute(method: string, path: string): { route: Route; params: Record<string, string> } | undefined;
}

export function createRouter(): Router {
  const routes = new Map<string, { match: RouteMatcher; route: Route; rank: string }>();

  function add(pattern: string, route: Route): void {
    if (routes.has(pattern)) throw new Error(`Two resources answer ${pattern}`);
    routes.set(pattern, { match: routeMatcher(pattern), route, rank: literalRank(pattern) });
  }

  return {
    route: (pattern, handle) => add(pattern, { access: "terms", handle }),
    uploadRoute: (pattern, handle) => add(pattern, { access: "terms", handle, takesLargeFiles: true }),
    routeBeforeTerms: (pattern, handle) => add(pattern, { access: "token", handle }),
    publicRoute: (pattern, handle) => add(pattern, { access: "public", handle }),
    findRoute(method, path) {
      let best: { route: Route; params: Record<string, string>; rank: string } | undefined;
      for (const { match, route, rank } of routes.values()) {
        const params = match(method, path);
        if (params && (!best || rank > best.rank)) best = { route, params, rank };
      }
      return best;
    },
  };
}

/** Of two patterns for one path, the one that has a literal segment where the other first has a parameter wins. */
function literalRank(pattern: string): string {
  return pattern
    .split("/")
    .map((segment) => (segment.startsWith(":") ? "0" : "1"))
    .join("");
}

/** The `limit` of a paged read, held within what one answer may carry. */
export function pageLimit(query: URLSearchParams, usual: number): number {
  const asked = Math.trunc(Number(query.get("limit")));
  return asked > 0 ? Math.min(asked, 200) : usual;
}
