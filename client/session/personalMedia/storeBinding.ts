import { publicAppOrigin } from "../../core/links/appLinks.ts";
import { writeStored } from "../../core/storage/webStorage.ts";
import { isSameSession, sessionOwnerKey } from "../../core/tokens/accessToken.ts";
import type { RealtimeEventHandler } from "../../frame/contributions.ts";
import type { AuthSession } from "../../records/session.ts";
import type { AppRuntime, Feature } from "../../runtime/runtime.ts";
import { isConnected } from "../login.ts";
import { currentSession, isSignedIn } from "../sessionState.ts";
import { MediaCache } from "./MediaCache.ts";
import type { MediaKind, Revised } from "./mediaKind.ts";
import { type MediaState, MediaStore } from "./MediaStore.ts";
import {
  boundStores,
  HAS_FILES_KEY,
  type MediaStores,
  ringtoneState,
  workspaceBackgroundState,
} from "./personalMediaState.ts";
import { RINGTONE } from "./ringtone.ts";
import { WORKSPACE_BACKGROUND } from "./workspaceBackground.ts";

/** Keeps the stores of the own ringtone and background bound to the current login. */
export const storeBinding: Feature = {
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
};

export function forgetPersonalMedia(app: AppRuntime, userId: string): Promise<unknown> {
  // First, or a load that is under way would fill the cache again.
  unbindStores(app);
  const account = accountKey(userId);
  return Promise.all([
    new MediaCache(RINGTONE, account).clear(),
    new MediaCache(WORKSPACE_BACKGROUND, account).clear(),
  ]);
}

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
  const store = new MediaStore({
    kind,
    cache,
    accessToken,
    onChange(state) {
      if (kind.fileIdOf(state.setting)) writeStored(HAS_FILES_KEY, "1");
      onChange(state);
    },
  });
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

function acceptPayload(name: keyof MediaStores): RealtimeEventHandler {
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
