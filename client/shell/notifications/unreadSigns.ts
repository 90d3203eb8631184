import { callSigns } from "../../calls/state/callState.ts";
import { totalUnread } from "../../conversations/list/listViews.ts";
import { desktopUpdateTrayState } from "../../core/desktop/notifications.ts";
import type { AppRuntime, Effect } from "../../runtime/runtime.ts";
import { isSignedIn } from "../../session/sessionState.ts";
import { unreadBadgeLabel } from "./unreadBadgeLabel.ts";

const RINGING_TITLE = "Входящий звонок — Велмо";
const FLASH_MS = 900;

/** Tells of unread messages in the window's title and on the application's icon. A ringing call flashes in the title. */
export const unreadSigns: Effect = {
  id: "unreadSigns",
  inputs: (app) => [shownTotal(app), isRinging(app)],
  run(app) {
    const total = shownTotal(app);
    const baseTitle = document.title.replace(/^\(\d+\) /, "");
    const unreadTitle = total > 0 ? `(${total}) ${baseTitle}` : baseTitle;
    // Zero clears the badge. Only an installed page has an icon to put it on; elsewhere the call is refused.
    navigator.setAppBadge?.(total).catch(() => {});
    document.title = isRinging(app) ? RINGING_TITLE : unreadTitle;
    if (!isRinging(app)) return;
    const flash = () => (document.title = document.title === RINGING_TITLE ? unreadTitle : RINGING_TITLE);
    const flashing = setInterval(flash, FLASH_MS);
    return () => {
      clearInterval(flashing);
      document.title = unreadTitle;
    };
  },
};

export const trayState: Effect = {
  id: "trayState",
  inputs: (app) => [shownTotal(app), app.slice(callSigns).get().callPresence],
  run(app) {
    const unreadCount = shownTotal(app);
    const { callPresence } = app.slice(callSigns).get();
    void desktopUpdateTrayState({
      unreadCount,
      badgeLabel: unreadBadgeLabel(unreadCount),
      hasActiveCall: callPresence !== null,
      activeCallId: callPresence?.sessionId ?? "",
      activeCallLabel: callPresence?.title ?? "",
      incomingCall: callPresence?.incoming ?? false,
      callPresence,
    });
  },
};

export function isRinging(app: AppRuntime): boolean {
  const { incomingCall, ringingConference } = app.slice(callSigns).get();
  return (incomingCall ?? ringingConference) !== null;
}

function shownTotal(app: AppRuntime): number {
  return isSignedIn(app) ? totalUnread(app).total : 0;
}
