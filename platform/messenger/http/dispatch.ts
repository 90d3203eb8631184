/*
 * Finds the route for a method and path, checks what its access level demands and runs its handler
 * with the request and, unless the route is public, the caller. Failures leave as a thrown
 * `Refusal`, which the API turns into a reply.
 */
import type { Messenger } from "../messenger.ts";
import { routePath } from "./addresses.ts";
import { Refusal } from "./replies.ts";
import type { RequestBody } from "./requestBody.ts";
import type { Caller } from "./router.ts";

/** Runs the route of a request. `identify` is asked only by routes that need a caller. */
export async function dispatch(
  messenger: Messenger,
  {
    method,
    address,
    body,
    accessToken = "",
  }: { method: string; address: URL; body: RequestBody; accessToken?: string },
  identify: () => Caller,
): Promise<unknown> {
  const found = messenger.findRoute(method, routePath(address));
  if (!found) throw new Refusal(404, "not_found", "Локальный сервер не поддерживает это действие.");
  const { route, params } = found;
  // Decoded only when a handler asks, so a broken escape such as `%` is refused with 400 at that
  // moment.
  const param = (name: string) => decodeSegment(params[name] ?? "");
  const request = { origin: address.origin, accessToken, query: address.searchParams, body, param };
  try {
    if (route.access === "public") return await route.handle(request);
    const caller = identify();
    if (route.access === "terms" && caller.user.acceptedTermsEdition !== messenger.organisation.termsEdition) {
      throw new Refusal(428, "terms_acceptance_required", "Примите условия использования, чтобы продолжить.");
    }
    return await route.handle({ ...request, ...caller });
  } finally {
    // Runs after a failure too, as a handler may have altered the state before it threw.
    if (method !== "GET") messenger.changed();
  }
}

function decodeSegment(segment: string): string {
  try {
    return decodeURIComponent(segment);
  } catch {
    throw new Refusal(400, "invalid_request", "Сервер не смог разобрать адрес.");
  }
}
