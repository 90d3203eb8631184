import { Notification } from "electron";
import type { NotificationAction, NotificationOutcome } from "../../shared/desktop/bridge.ts";
import { asRecord, asText, isOneOf, trimmedText } from "../../shared/untrusted.ts";
import { APP_NAME } from "../appIdentity.ts";
import { deliverRendererEvent } from "../bridge/events.ts";
import type { HostState } from "../hostState.ts";
import { findAppIcon } from "../windows/appIcon.ts";
import { showMainWindow } from "../windows/showMainWindow.ts";

const DESKTOP_NOTIFICATION_DEDUPE_MS = 300_000;

/** Not every system says when a notification has gone, so the oldest are withdrawn. */
const MAX_SHOWN_NOTIFICATIONS = 200;

export function showNotification(host: HostState, value: unknown): NotificationOutcome {
  const request = asRecord(value);
  const title = asText(request.title) || APP_NAME;
  const [body, url, tag] = [asText(request.body), asText(request.url), trimmedText(request.tag)];
  const urgency = isOneOf(["low", "critical"], request.urgency) ? request.urgency : "normal";
  const supported = Notification.isSupported();
  // The title is usually somebody's name, and stays out of the log.
  host.log.info("[notification] request", { hasBody: body !== "", hasUrl: url !== "", tag, urgency, supported });
  if (!supported) return { delivered: false };
  if (!claimTag(host, tag)) {
    host.log.info("[notification] deduplicated", { tag });
    return { delivered: false, deduplicated: true };
  }

  const icon = findAppIcon(host.appDir);
  const notification = new Notification({ title, body, silent: Boolean(request.silent), urgency, icon });
  notification.on("show", () => host.log.info("[notification] shown", { tag }));
  notification.on("close", ({ reason }) => {
    // Windows moves it to the notification centre then, where it can still be clicked and withdrawn.
    if (reason !== "timedOut") host.activeNotificationsByTag.delete(notification);
  });
  notification.on("click", () => {
    showMainWindow(host);
    if (request.action) deliverRendererEvent(host, "notification-action", request.action as NotificationAction);
    if (url) deliverRendererEvent(host, "deep-link", { url });
  });
  showInPlace(host, notification, tag);
  for (const oldest of [...host.activeNotificationsByTag.keys()].slice(0, -MAX_SHOWN_NOTIFICATIONS))
    withdraw(host, oldest);
  return { delivered: true };
}

/** In place of the one that was shown with this tag. */
export function showInPlace(host: HostState, notification: Notification, tag: string): void {
  notification.show();
  closeShown(host, tag);
  host.activeNotificationsByTag.set(notification, tag);
}

/** Also lets the tag be shown again at once, which a dismissal by the user does not. */
export function closeNotification(host: HostState, value: unknown): { closed: boolean } {
  const tag = trimmedText(value);
  host.recentNotificationTags.delete(tag);
  return { closed: closeShown(host, tag) };
}

/** The next person at this computer must not find the last one's messages in the notification centre. */
export function closeAllNotifications(host: HostState): void {
  host.recentNotificationTags.clear();
  for (const notification of host.activeNotificationsByTag.keys()) withdraw(host, notification);
}

/** False while the tag is still suppressed. */
function claimTag({ recentNotificationTags: recent }: HostState, tag: string): boolean {
  const now = Date.now();
  for (const [known, until] of recent) if (until <= now) recent.delete(known);
  if (recent.has(tag)) return false;
  if (tag) recent.set(tag, now + DESKTOP_NOTIFICATION_DEDUPE_MS);
  return true;
}

function closeShown(host: HostState, tag: string): boolean {
  const [notification] = host.activeNotificationsByTag.entries().find(([, shownTag]) => tag && shownTag === tag) ?? [];
  if (notification) withdraw(host, notification);
  return notification !== undefined;
}

function withdraw(host: HostState, notification: Notification): void {
  host.activeNotificationsByTag.delete(notification);
  notification.close();
}
