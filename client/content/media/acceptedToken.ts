import { apiGetOwnProfile } from "../../core/endpoints/profile.ts";
import { hasErrorStatus } from "../../core/requests/ApiRequestError.ts";
import { authRuntime } from "../../core/requests/authRuntime.ts";
import { belongToDifferentUsers } from "../../core/tokens/accessToken.ts";

/** A press lets the page open a window only for a few seconds. */
const PATIENCE_MS = 2000;
/** Each renewal has every failed picture try again, so a server that refuses all tokens must not be asked in a circle. */
const REST_AFTER_REFUSAL_MS = 30_000;

let asking: { token: string; done: Promise<unknown> } | undefined;
let refusedAt = -Infinity;

/**
 * A picture, a link or a download cannot tell that its token was refused before its time. An ordinary request can,
 * and renews it. Gives the token to use from now on; without an answer, the same one.
 */
export async function acceptedToken(token: string): Promise<string> {
  if (!token || !authRuntime()) return token;
  if (performance.now() - refusedAt > REST_AFTER_REFUSAL_MS) {
    if (asking?.token !== token) asking = { token, done: ask(token) };
    await Promise.race([asking.done, new Promise((resolve) => setTimeout(resolve, PATIENCE_MS))]);
  }
  const current = authRuntime()?.getAccessToken();
  return current && !belongToDifferentUsers(token, current) ? current : token;
}

async function ask(token: string): Promise<void> {
  try {
    await apiGetOwnProfile(token);
  } catch (error) {
    if (hasErrorStatus(error, 401)) refusedAt = performance.now();
    console.debug("[media] the token was not confirmed", error);
  } finally {
    if (asking?.token === token) asking = undefined;
  }
}
