import { unreadTotals } from "../../conversations/list/listViews.ts";
import { desktopUpdateTrayState } from "../../core/desktop/notifications.ts";
import type { AppRuntime, Effect } from "../../runtime/runtime.ts";
import { isSignedIn } from "../../session/sessionState.ts";
import { unreadBadgeLabel } from "./unreadBadgeLabel.ts";

/** Tells of unread messages outside the page: in the window's title, on the application's icon and in the tray. */
export const unreadSigns: Effect = {
  id: "unreadSigns",
  inputs: (app) => [shownTotal(app)],
  run(app) {
    const total = shownTotal(app);
    const baseTitle = document.title;
    if (total > 0) document.title = `(${total}) ${baseTitle}`;
    // Zero clears the badge. Only an installed page has an icon to put it on; elsewhere the call is refused.
    navigator.setAppBadge?.(total).catch(() => {});
    void desktopUpdateTrayState({ unreadCount: total, badgeLabel: unreadBadgeLabel(total) });
    return () => void (document.title = baseTitle);
  },
};

function shownTotal(app: AppRuntime): number {
  return isSignedIn(app) ? unreadTotals(app).total : 0;
}
