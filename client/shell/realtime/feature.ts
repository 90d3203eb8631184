import { CHANNELS_ENABLED, DESKTOP_WS_BASE_URL } from "../../core/config/buildSettings.ts";
import { desktopApiBaseUrl, desktopRealtimeBaseUrl } from "../../core/desktop/bridge.ts";
import { announceServerReturn } from "../../core/requests/serverReturn.ts";
import { MAX_TIMER_DELAY_MS } from "../../core/scheduling/abortableDelay.ts";
import { startPeriodicTask } from "../../core/scheduling/periodicTask.ts";
import type { RealtimeEvent } from "../../records/realtimeEvent.ts";
import type { AuthSession } from "../../records/session.ts";
import { defineResource, type AppRuntime, type Feature } from "../../runtime/runtime.ts";
import { isConnected } from "../../session/login.ts";
import { currentSession, currentSessionKey, isSignedIn } from "../../session/sessionState.ts";
import { RealtimeConnection } from "./RealtimeConnection.ts";
import { publishRealtimeState, type RefreshKey } from "../../frame/realtime/realtimeLink.ts";
import { RecentIds } from "./RecentIds.ts";

const CATCH_UP_SPACING_MS = 4000;
/** What happens to comments is heard a second time, as if in any chat; what happens to their discussion is not. */
const COMMENT_EVENT = /^discussion\.((?!conversation\.).+|conversation\.(read_updated|reaction_state\.updated))$/;

const link = defineResource("realtime", "account", () => ({
  events: new RecentIds(),
  pendingRefreshKeys: new Set<RefreshKey>(),
  hasConnected: false,
  live: null as { catchUp(): void; reconnect(): void } | null,
}));

export const realtimeFeature: Feature = {
  handlers: {
    realtime: (app) => ({
      scheduleRefresh(key = "all") {
        const { pendingRefreshKeys, live } = app.resource(link);
        pendingRefreshKeys.add(key);
        live?.catchUp();
      },
      dropRefresh: (key) => void app.resource(link).pendingRefreshKeys.delete(key),
      reconnectRealtimeNow: () => app.resource(link).live?.reconnect(),
    }),
  },
  effects: [
    {
      id: "realtimeConnection",
      inputs: (app) => [currentSessionKey(app), isSignedIn(app)],
      run(app) {
        const session = currentSession(app);
        if (session && isSignedIn(app)) return keepConnected(app, session);
        publishRealtimeState(app, "idle");
      },
    },
  ],
};

function keepConnected(app: AppRuntime, session: AuthSession): () => void {
  const held = app.resource(link);
  const runner = startPeriodicTask((signal) => catchUp(app, held.pendingRefreshKeys, signal), MAX_TIMER_DELAY_MS, {
    minimumTriggerMs: CATCH_UP_SPACING_MS,
    immediate: false,
  });
  // A renewed token takes over a running connection without one. After a night's sleep none is running.
  const followsGap = held.hasConnected && !(isConnected(app) && held.events.last);
  // With the new token the chats are read again, and what was missed may be there before the socket opens.
  if (followsGap) app.do.history.noteGap();
  const connection = new RealtimeConnection({
    events: held.events,
    followsGap,
    openSocket: (lastEventId) => new WebSocket(realtimeAddress(session.accessToken, lastEventId)),
    onState: (state) => publishRealtimeState(app, state),
    onEvent(event) {
      // The clean-up comes a task after a sign-out; a frame in between must not reach the next person's stores.
      if (app.resource(link) === held) handleRealtimeEvent(app, event, session);
    },
    onGap() {
      // What is replayed comes before the refresh begins.
      app.do.history.noteGap();
      app.do.realtime.scheduleRefresh("all");
    },
    onSessionEnded: () => app.do.session.forceSignOut("Этот сеанс завершён. Войдите снова."),
  });
  held.hasConnected = true;
  const reconnect = () => connection.reconnectNow();
  held.live = { catchUp: () => runner.trigger(), reconnect };
  if (held.pendingRefreshKeys.size > 0) runner.trigger();
  window.addEventListener("online", reconnect);
  return () => {
    window.removeEventListener("online", reconnect);
    held.live = null;
    runner.stop();
    connection.stop();
  };
}

function handleRealtimeEvent(app: AppRuntime, event: RealtimeEvent, session: AuthSession): void {
  app.quietly(() => {
    for (const { events } of app.features) {
      if (events && Object.hasOwn(events, event.type)) events[event.type]?.(app, event, session);
    }
    const innerType = event.discussion && CHANNELS_ENABLED && COMMENT_EVENT.exec(event.type)?.[1];
    if (innerType) handleRealtimeEvent(app, { ...event, type: innerType }, session);
  });
}

async function catchUp(app: AppRuntime, pending: Set<RefreshKey>, signal: AbortSignal): Promise<void> {
  const keys = new Set(pending);
  pending.clear();
  if (keys.has("all")) announceServerReturn();
  // A loader that fails for the moment asks for its key again by itself.
  if (keys.size > 0) await Promise.allSettled(app.features.map((feature) => feature.catchUp?.(app, keys, signal)));
}

/** The origin of the realtime socket, without a trailing slash. */
function resolveRealtimeBaseUrl(): string {
  const fromHost = withoutTrailingSlashes(desktopRealtimeBaseUrl());
  if (fromHost) return fromHost;
  const apiBase = desktopApiBaseUrl();
  if (apiBase) return apiBase.replace(/^http/, "ws").replace(/\/api\/?$/, "");
  const { protocol, host } = window.location;
  const built = withoutTrailingSlashes(DESKTOP_WS_BASE_URL);
  if (built && (protocol === "file:" || protocol === "app:")) return built;
  return `${protocol === "https:" ? "wss:" : "ws:"}//${host}`;
}

function realtimeAddress(accessToken: string, lastEventId: string): string {
  const query = new URLSearchParams({ access_token: accessToken });
  if (lastEventId) query.set("last_event_id", lastEventId);
  return `${resolveRealtimeBaseUrl()}/api/v1/realtime?${query}`;
}

function withoutTrailingSlashes(address: string): string {
  return address.trim().replace(/\/+$/, "");
}
