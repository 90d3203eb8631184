import { apiRefreshTokens } from "../../core/endpoints/signIn.ts";
import { assertNoSessionRecovery } from "../../core/recovery/sessionRecovery.ts";
import { hasErrorCode, isAuthError, isRetryableError } from "../../core/requests/ApiRequestError.ts";
import type { AuthSession, TokenPair } from "../../records/session.ts";
import { type AppRuntime, defineResource } from "../../runtime/runtime.ts";
import { isSameSessionRecord, isSameUserSession } from "../record/sessionRecordRules.ts";
import { replaceSessionTokens, storedSessionOr } from "../record/sessionStore.ts";
import { currentSession } from "../sessionState.ts";
import { holdSession } from "./heldSession.ts";
import { abandonSessionOnAuthError, forceSignOut, SESSION_EXPIRED } from "./signOut.ts";

/** The code of a server that answers nothing else before its terms are accepted. */
export const TERMS_REQUIRED = "terms_acceptance_required";

const REFRESH_LOCK = "velmo.auth.refresh";

const refreshes = defineResource("tokenRefreshes", "device", () => new Map<string, Promise<string>>());

/** Resolves to the new access token. All who ask while the same tokens are being renewed share one request. */
export async function refreshAccessToken(app: AppRuntime): Promise<string> {
  assertNoSessionRecovery();
  if (!app.running) throw new Error("Session changed");
  const session = currentSession(app);
  if (!session?.refreshToken) {
    forceSignOut(app, SESSION_EXPIRED);
    throw new Error("No refresh token");
  }
  const running = app.resource(refreshes);
  const refresh =
    running.get(session.refreshToken) ?? refreshHeld(app, session).finally(() => running.delete(session.refreshToken));
  running.set(session.refreshToken, refresh);
  return refresh;
}

/**
 * Trades the refresh token for a new pair and stores it. A refresh token works once, and all windows of a browser
 * hold the same one: they take turns, and a window that comes second takes what the first has stored.
 */
export function renewStoredTokens(session: AuthSession, { withDevice = false } = {}): Promise<AuthSession> {
  return inTurnWithOtherWindows(async () => {
    let pair: TokenPair;
    try {
      const renewed = renewedElsewhere(session);
      if (renewed) return renewed;
      pair = await apiRefreshTokens(session.refreshToken);
    } catch (error) {
      const renewed = renewedElsewhere(session);
      if (renewed) return renewed;
      throw error;
    }
    const stored = storedSessionOr(session);
    if (!isSameUserSession(stored, session)) throw new Error("Session changed");
    if (!isSameSessionRecord(stored, session)) return stored;
    const currentDevice = withDevice ? pair.current_device : undefined;
    return replaceSessionTokens(stored, pair.access_token, pair.refresh_token, { currentDevice });
  });
}

async function refreshHeld(app: AppRuntime, session: AuthSession): Promise<string> {
  try {
    const { accessToken, refreshToken } = await renewStoredTokens(session);
    const held = currentSession(app);
    if (!isSameUserSession(held, session)) throw new Error("Session changed");
    holdSession(app, { ...held, accessToken, refreshToken });
    return accessToken;
  } catch (failure) {
    // It has not refused the session. Like any plain error, this is worth another try.
    const error = hasErrorCode(failure, TERMS_REQUIRED) ? new Error(TERMS_REQUIRED, { cause: failure }) : failure;
    if (isSameSessionRecord(currentSession(app), session)) handleRefreshFailure(app, session, error);
    throw error;
  }
}

function handleRefreshFailure(app: AppRuntime, session: AuthSession, error: unknown): void {
  if (isRetryableError(error)) {
    app.do.status.setStatusText("Не удалось обновить сессию. Сохраняем вход и попробуем снова.");
  } else if (!(isAuthError(error) && abandonSessionOnAuthError(app, session))) {
    forceSignOut(app, SESSION_EXPIRED);
  }
}

function renewedElsewhere(session: AuthSession): AuthSession | null {
  const stored = storedSessionOr(session);
  return isSameUserSession(stored, session) && !isSameSessionRecord(stored, session) ? stored : null;
}

function inTurnWithOtherWindows<T>(task: () => Promise<T>): Promise<T> {
  // Locks exist only in a secure context.
  return navigator.locks ? navigator.locks.request(REFRESH_LOCK, task) : task();
}
