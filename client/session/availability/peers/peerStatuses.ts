import { useEffect } from "react";
import { currentLogin, type Login } from "../../login.ts";
import { apiGetUserStatuses } from "../../../core/endpoints/statuses.ts";
import type { PeerStatus } from "../../../records/status.ts";
import { useApp, useSlice } from "../../../runtime/context.ts";
import { defineResource, type AppRuntime, type Effect } from "../../../runtime/runtime.ts";
import { isAdmitted } from "../../terms/termsState.ts";
import { defineSlice } from "../../../runtime/slice.ts";
import { layout } from "../../../frame/layout/layoutState.ts";
import { currentSession } from "../../sessionState.ts";
import { PeerWatch } from "./PeerWatch.ts";
import { persistPeerStatusRevisionFloors, readPeerStatusRevisionFloors } from "./revisionFloors.ts";

const DUE_CHECK_MS = 15_000;

/** Tells views to look again. The statuses stay in their store, since a copy for each event would grow with it. */
const peerStatuses = defineSlice("peerStatuses", "account", () => ({ revision: 0 }));

export const peerWatch = defineResource("peerWatch", "account", (app) => {
  const { account } = app;
  const watch = new PeerWatch({
    fetch: (userIds, signal) => loadPeerStatusBatch(app, userIds, signal),
    changed: () => app.slice(peerStatuses).set(({ revision }) => ({ revision: revision + 1 })),
    persistFloors: (raised) => void persistPeerStatusRevisionFloors(account?.userId ?? "", raised),
  });
  account?.signal.addEventListener("abort", () => watch.reset(new Map()));
  return watch;
});

const servedLogin = defineResource("peerWatchLogin", "account", () => ({ value: null as Login | null }));

/** Anyone's status, kept fresh for as long as the view is mounted. Undefined while nothing may be shown. */
export function usePeerStatus(userId: string | undefined): PeerStatus | undefined {
  const watch = useApp().resource(peerWatch);
  useEffect(() => (userId ? watch.watch(userId) : undefined), [watch, userId]);
  return useSlice(peerStatuses, () => (userId ? watch.store.statusOf(userId) : undefined));
}

export const peerStatusEffect: Effect = {
  id: "availability.watchPeers",
  inputs: (app) => [currentSession(app)?.accessToken, isAdmitted(app), app.slice(layout).get().isBackground],
  run(app) {
    if (!app.account) return;
    const watch = app.resource(peerWatch);
    const served = app.resource(servedLogin);
    if (!served.value?.isCurrent()) {
      served.value = currentLogin(app);
      watch.reset(readPeerStatusRevisionFloors(app.account.userId));
    }
    if (!isAdmitted(app) || app.slice(layout).get().isBackground) return;
    watch.setActive(true);
    watch.refreshDue();
    const interval = setInterval(() => watch.refreshDue(), DUE_CHECK_MS);
    return () => {
      clearInterval(interval);
      watch.setActive(false);
    };
  },
};

async function loadPeerStatusBatch(app: AppRuntime, userIds: readonly string[], signal: AbortSignal) {
  const login = currentLogin(app);
  const batch = login && (await apiGetUserStatuses(login.accessToken, userIds, signal));
  return batch && login.isCurrent() ? batch : undefined;
}
