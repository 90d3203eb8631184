import { serverNow } from "../../../shared/serverClock.ts";
import { desktopSetAuthToken, isDesktop } from "../../core/desktop/bridge.ts";
import { configureAuthRuntime } from "../../core/requests/authRuntime.ts";
import { MAX_TIMER_DELAY_MS } from "../../core/scheduling/abortableDelay.ts";
import { readStored, writeStored } from "../../core/storage/webStorage.ts";
import { readTokenExpiry } from "../../core/tokens/accessToken.ts";
import { type AppRuntime, defineResource, type Effect } from "../../runtime/runtime.ts";
import { RECOVERING_USER_KEY } from "../corporate/recoveryCredentials.ts";
import { watchOtherWindows } from "../record/sessionStore.ts";
import { currentSession, isSignedIn, sessionState } from "../sessionState.ts";
import { followStoredSession } from "./otherWindows.ts";
import { restoreSavedSession } from "./sessionStart.ts";
import { abandonSessionOnAuthError, forceSignOut, forgetUser, SESSION_EXPIRED, suspendSession } from "./signOut.ts";
import { refreshAccessToken } from "./tokenRefresh.ts";

const REFRESH_AHEAD_MS = 60_000;
/** Between two timed refreshes. To a fast clock, while nothing tells the server's time, every new token looks expired. */
const REFRESH_SPACING_MS = 30_000;

const timedRefresh = defineResource("timedRefresh", "account", () => ({ startedAt: -Infinity }));

export const authRuntimeEffect: Effect = {
  id: "session.authRuntime",
  inputs: () => [],
  run(app) {
    configureAuthRuntime({
      getAccessToken: () => currentSession(app)?.accessToken ?? null,
      getAccountIdentity() {
        const session = currentSession(app);
        return session && `${session.user.id}:${session.currentDevice?.device_id ?? ""}`;
      },
      refreshAccessToken: () => refreshAccessToken(app),
      onAuthFailure() {
        if (!abandonSessionOnAuthError(app, currentSession(app))) forceSignOut(app, SESSION_EXPIRED);
      },
    });
    return () => configureAuthRuntime(null);
  },
};

/** The host adds this token to the requests for pictures and files. */
export const hostTokenEffect: Effect = {
  id: "session.hostToken",
  inputs: (app) => [tokenForHost(app)],
  run(app) {
    const token = tokenForHost(app);
    if (isDesktop() && token !== null) void desktopSetAuthToken(token);
  },
};

/** Who closes the application during a recovery finds everything on coming back, and somebody else finds nothing. */
export const recoveredUserEffect: Effect = {
  id: "session.recoveredUser",
  inputs: (app) => [currentSession(app)?.user.id],
  run(app) {
    const userId = currentSession(app)?.user.id;
    const awaitedId = userId && readStored(RECOVERING_USER_KEY);
    if (!awaitedId) return;
    writeStored(RECOVERING_USER_KEY, null);
    if (awaitedId !== userId) void forgetUser(app, awaitedId);
  },
};

export const restoreEffect: Effect = {
  id: "session.restore",
  inputs: () => [],
  run(app) {
    void restoreSavedSession(app);
    const stopWatching = isDesktop() ? undefined : watchOtherWindows(() => followStoredSession(app));
    return () => {
      stopWatching?.();
      suspendSession(app);
    };
  },
};

export const tokenRefreshEffect: Effect = {
  id: "session.tokenRefresh",
  inputs: (app) => [currentSession(app)?.accessToken, isSignedIn(app)],
  run(app) {
    const expiry = readTokenExpiry(currentSession(app)?.accessToken ?? "");
    if (!expiry || !isSignedIn(app)) return;
    const last = app.resource(timedRefresh);
    const wait = Math.max(
      expiry - REFRESH_AHEAD_MS - serverNow(),
      last.startedAt + REFRESH_SPACING_MS - performance.now(),
      0,
    );
    let timer = setTimeout(refresh, Math.min(wait, MAX_TIMER_DELAY_MS));
    let stopped = false;

    function refresh() {
      last.startedAt = performance.now();
      // A failure that ends the session stops this effect; any other is worth another try.
      refreshAccessToken(app).catch(() => {
        if (!stopped) timer = setTimeout(refresh, REFRESH_SPACING_MS);
      });
    }

    return () => {
      stopped = true;
      clearTimeout(timer);
    };
  },
};

/** The empty token signs out, so a reloaded page says nothing before it has looked for a saved session. */
function tokenForHost(app: AppRuntime): string | null {
  const { session, sessionCheckState } = app.slice(sessionState).get();
  return session?.accessToken ?? (sessionCheckState === "ready" ? "" : null);
}
