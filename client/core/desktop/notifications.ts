import type {
  DesktopNotificationRequest,
  NotificationOutcome,
  Outcome,
  TrayStateUpdate,
} from "../../../shared/desktop/bridge.ts";
import { askHost, tellHost } from "./bridge.ts";

export function desktopShowNotification(request: DesktopNotificationRequest): Promise<NotificationOutcome> {
  return askHost((bridge) => bridge.showNotification(request), { delivered: false });
}

export function desktopCloseNotification(tag: string): Promise<{ closed: boolean }> {
  return askHost((bridge) => bridge.closeNotification(tag), { closed: false });
}

export function desktopUpdateTrayState(update: TrayStateUpdate): Promise<Outcome> {
  return tellHost((bridge) => bridge.updateTrayState(update));
}
