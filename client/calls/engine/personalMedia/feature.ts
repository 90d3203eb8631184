import { publicAppOrigin } from "../../../core/links/appLinks.ts";
import { isSameSession, sessionOwnerKey } from "../../../core/tokens/accessToken.ts";
import type { AuthSession, CallRingtone, WorkspaceBackground } from "../../../records/session.ts";
import { type AppRuntime, defineResource, type Feature } from "../../../runtime/runtime.ts";
import type { RealtimeEventHandler } from "../../../frame/contributions.ts";
import { realtimeLink } from "../../../frame/realtime/realtimeLink.ts";
import { currentSession, isSignedIn } from "../../../session/sessionState.ts";
import { MediaCache } from "./MediaCache.ts";
import type { MediaKind, Revised } from "./mediaKind.ts";
import { type MediaState, MediaStore } from "./MediaStore.ts";
import { RINGTONE, ringtoneState } from "./ringtone.ts";
import { WORKSPACE_BACKGROUND, workspaceBackgroundState } from "./workspaceBackground.ts";

/** Each tells whether the change was saved; the reason of a failure is in the slice. */
export interface PersonalMediaHandlers {
  upload(file: File): Promise<boolean>;
  reset(): Promise<boolean>;
}

declare module "../../../runtime/runtime.ts" {
  interface Handlers {
    ringtone: PersonalMediaHandlers;
    workspaceBackground: PersonalMediaHandlers;
  }
}

interface Stores {
  ringtone?: MediaStore<CallRingtone>;
  background?: MediaStore<WorkspaceBackground>;
}

/** Those of the current login; none while nobody is signed in. */
const boundStores = defineResource<Stores>("personalMediaStores", "device", () => ({}));

export const personalMediaFeature: Feature = {
  handlers: { ringtone: handlersOf("ringtone"), workspaceBackground: handlersOf("background") },
  effects: [
    { id: "personalMedia.bind", inputs: (app) => [ownerKey(app)], run: bindStores },
    {
      id: "personalMedia.refreshWhenConnected",
      inputs: (app) => [isConnected(app)],
      run: (app) => (isConnected(app) ? refreshStores(app) : undefined),
    },
  ],
  events: {
    "profile.ringtone.updated": acceptPayload("ringtone"),
    "user.workspace_background.updated": acceptPayload("background"),
  },
  ownProfileLoaded(app, profile) {
    const { ringtone, background } = app.resource(boundStores);
    void ringtone?.accept(profile.call_ringtone);
    void background?.accept(profile.workspace_background);
  },
  forgetUser(app, userId) {
    // First, or a load that is under way would fill the cache again.
    unbindStores(app);
    const account = accountKey(userId);
    return Promise.all([
      new MediaCache(RINGTONE, account).clear(),
      new MediaCache(WORKSPACE_BACKGROUND, account).clear(),
    ]);
  },
};

function bindStores(app: AppRuntime) {
  const session = currentSession(app);
  if (!session || !isSignedIn(app)) return;
  const stores = app.resource(boundStores);
  stores.ringtone = startStore(app, session, RINGTONE, ({ setting, ...asset }) =>
    app.slice(ringtoneState).set({ ...asset, ringtone: setting }),
  );
  stores.background = startStore(app, session, WORKSPACE_BACKGROUND, ({ setting, ...asset }) =>
    app.slice(workspaceBackgroundState).set({ ...asset, background: setting }),
  );

  const binding = new AbortController();
  const { signal } = binding;
  const refreshIfVisible = () => (document.hidden ? undefined : refreshStores(app));
  window.addEventListener("focus", refreshIfVisible, { signal });
  window.addEventListener("online", refreshIfVisible, { signal });
  document.addEventListener("visibilitychange", refreshIfVisible, { signal });
  // The clean-up comes a task later, and by then the slices may be the next person's.
  app.account?.signal.addEventListener("abort", () => unbindStores(app), { signal });
  return () => {
    binding.abort();
    unbindStores(app);
  };
}

function startStore<Setting extends Revised>(
  app: AppRuntime,
  session: AuthSession,
  kind: MediaKind<Setting>,
  onChange: (state: MediaState<Setting>) => void,
): MediaStore<Setting> {
  const owner = ownerKey(app);
  function accessToken() {
    const latest = currentSession(app);
    if (!latest || ownerKey(app) !== owner) throw new Error("Сеанс изменился.");
    return latest.accessToken;
  }
  const cache = new MediaCache(kind, accountKey(session.user.id));
  const store = new MediaStore({ kind, cache, accessToken, onChange });
  void store.start();
  return store;
}

function unbindStores(app: AppRuntime): void {
  const stores = app.resource(boundStores);
  stores.ringtone?.stop();
  stores.background?.stop();
  stores.ringtone = stores.background = undefined;
  app.slice(ringtoneState).set(ringtoneState.initial());
  app.slice(workspaceBackgroundState).set(workspaceBackgroundState.initial());
}

function refreshStores(app: AppRuntime): void {
  const { ringtone, background } = app.resource(boundStores);
  void ringtone?.refresh();
  void background?.refresh();
}

function handlersOf(name: keyof Stores): (app: AppRuntime) => PersonalMediaHandlers {
  return (app) => ({
    upload: async (file) => (await app.resource(boundStores)[name]?.upload(file)) ?? false,
    reset: async () => (await app.resource(boundStores)[name]?.reset()) ?? false,
  });
}

function acceptPayload(name: keyof Stores): RealtimeEventHandler {
  return (app, { payload }, { accessToken }) => {
    if (isSameSession(currentSession(app), accessToken)) void app.resource(boundStores)[name]?.accept(payload);
  };
}

/** Outlives a login, so the cache serves the same person's next one on this server. */
function accountKey(userId: string): string {
  return JSON.stringify([publicAppOrigin(), userId]);
}

const ownerKeys = new WeakMap<AuthSession, string>();

/** Remembered by session record: the effect asks after every change of any slice. */
function ownerKey(app: AppRuntime): string {
  const session = currentSession(app);
  if (!session || !isSignedIn(app)) return "";
  const key = ownerKeys.get(session) ?? sessionOwnerKey(session, accountKey(session.user.id));
  ownerKeys.set(session, key);
  return key;
}

function isConnected(app: AppRuntime): boolean {
  return app.slice(realtimeLink).get().realtimeState === "connected";
}
