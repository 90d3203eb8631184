/*
 * Joins reporting, blocking and moderation to the app through handlers, an effect and a dialog.
 * The dialog's view and the moderation handlers sit behind dynamic imports, which keeps them out
 * of the first load.
 */
import { later } from "../../runtime/later.ts";
import type { Feature } from "../../runtime/runtime.ts";
import { isAdmitted } from "../terms/termsState.ts";
import { lazyDialog } from "../../frame/layout/lazyDialog.tsx";
import { createSafetyHandlers } from "./safetyHandlers.ts";
import { safetyState } from "./safetyState.ts";

const reportDialog = lazyDialog({
  slice: safetyState,
  isOpen: (state) => state.reportTarget !== null,
  load: async () => (await import("./ReportDialog.tsx")).ReportDialog,
  close: (app) => app.do.safety.closeReportDialog(),
});

export const safetyFeature: Feature = {
  handlers: {
    safety: createSafetyHandlers,
    moderation: later(async () => (await import("./moderation/moderationHandlers.ts")).createModerationHandlers),
  },
  effects: [
    {
      id: "safety.loadBlockedUsers",
      // The account is an input too, so that a switch between two admitted accounts counts as a
      // change.
      inputs: (app) => [app.account, isAdmitted(app)],
      run(app) {
        if (isAdmitted(app)) void app.do.safety.reloadBlockedUsers();
      },
    },
  ],
  dialogs: [reportDialog],
};
