import { isConnected } from "../login.ts";
import { inviteOnlySignupActive } from "../../core/config/runtimeConfig.ts";
import { startPeriodicTask } from "../../core/scheduling/periodicTask.ts";
import type { AppRuntime, Effect, Feature } from "../../runtime/runtime.ts";
import { isAdmitted } from "../terms/termsState.ts";
import { lazyDialog } from "../../frame/layout/lazyDialog.tsx";
import { navigation } from "../../frame/navigation/navigationState.ts";
import { createInviteHandlers } from "./inviteHandlers.ts";

const DISCONNECTED_POLL_MS = 4000;

const isPageOpen = (app: AppRuntime) => app.slice(navigation).get().sidePage === "invites";

const effects: Effect[] = [
  {
    id: "invites.loadAtStart",
    inputs: (app) => [app.account, isAdmitted(app)],
    run(app) {
      if (isAdmitted(app)) void app.do.invites.loadInvitesSummary();
    },
  },
  {
    id: "invites.loadOnOpening",
    inputs: (app) => [isPageOpen(app)],
    run(app) {
      if (isPageOpen(app)) void app.do.invites.loadInvitesSummary();
    },
  },
  {
    id: "invites.pollWhileDisconnected",
    inputs: (app) => [isAdmitted(app), isConnected(app)],
    run(app) {
      if (!isAdmitted(app) || isConnected(app)) return;
      const poll = startPeriodicTask(app.do.invites.loadInvitesSummary, DISCONNECTED_POLL_MS, { immediate: false });
      return () => poll.stop();
    },
  },
];

const invitesDialog = lazyDialog({
  slice: navigation,
  isOpen: (place) => place.sidePage === "invites",
  load: async () => (await import("./InvitesDialog.tsx")).InvitesDialog,
  close: (app) => app.do.navigation.showSidePage(null),
});

export const invitesFeature: Feature = inviteOnlySignupActive
  ? { handlers: { invites: createInviteHandlers }, effects, dialogs: [invitesDialog] }
  : {};
