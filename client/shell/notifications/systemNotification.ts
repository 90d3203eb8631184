import type { NotificationAction } from "../../../shared/desktop/bridge.ts";
import { isDesktop } from "../../core/desktop/bridge.ts";
import { desktopCloseNotification, desktopShowNotification } from "../../core/desktop/notifications.ts";
import { layout } from "../../frame/layout/layoutState.ts";
import { type AppRuntime, defineResource } from "../../runtime/runtime.ts";
import { loginSignal } from "../../session/login.ts";

export interface SystemNotificationRequest {
  title: string;
  body: string;
  /** One visible notification per tag. */
  tag: string;
  /** What the host opens, and what it reports back, on a click. */
  url: string;
  action: NotificationAction;
  /** The chat whose unread message it tells of. */
  unreadIn?: string;
  urgency?: "normal" | "critical";
  /** A browser's notifications are as well, unless they are critical or the page can't sound yet. */
  silent?: boolean;
  /** A click on a browser's notification. */
  onClick(): void;
  /** The host neither showed it nor had shown it before. */
  onUndelivered?(): void;
}

/** Those of a browser. The host knows its own. */
const shownByTag = new Map<string, Notification>();

/** The tags of those that tell of an unread message, each with its chat. */
const unreadNotices = defineResource("unreadNotices", "account", () => new Map<string, string>());

export function showSystemNotification(app: AppRuntime, request: SystemNotificationRequest): void {
  if (request.unreadIn) app.resource(unreadNotices).set(request.tag, request.unreadIn);
  if (isDesktop()) void showThroughHost(request);
  else showInBrowser(request, loginSignal(app));
}

/** In a browser, a page in front of the user tells by itself, as soon as it may sound. */
export function isNoticeWanted(app: AppRuntime): boolean {
  return isDesktop() || app.slice(layout).get().isBackground || !canPageSound();
}

/** Until somebody has touched it, a browser's page may neither ring nor play its tone: the system's sound stands in. */
export function canPageSound(): boolean {
  return isDesktop() || navigator.userActivation?.hasBeenActive !== false;
}

export function closeSystemNotification(tag: string): void {
  shownByTag.get(tag)?.close();
  void desktopCloseNotification(tag);
}

/** Those of unread messages, in the chats that are done. */
export function closeNotificationsOf(app: AppRuntime, isDone: (conversationId: string) => boolean): void {
  const notices = app.resource(unreadNotices);
  for (const [tag, conversationId] of notices) {
    if (!isDone(conversationId)) continue;
    notices.delete(tag);
    closeSystemNotification(tag);
  }
}

async function showThroughHost({
  title,
  body,
  tag,
  url,
  action,
  silent = false,
  urgency = "normal",
  onUndelivered,
}: SystemNotificationRequest) {
  const reply = await desktopShowNotification({ title, body, tag, url, action, silent, urgency });
  if (!reply.delivered && !reply.deduplicated) onUndelivered?.();
}

function showInBrowser(
  { title, body, tag, urgency, silent, onClick }: SystemNotificationRequest,
  loginEnd: AbortSignal,
): void {
  if (globalThis.Notification?.permission !== "granted") return;
  try {
    const notification = new Notification(title, {
      body,
      tag,
      silent: silent || (urgency !== "critical" && canPageSound()),
    });
    notification.onclick = () => {
      window.focus();
      onClick();
      notification.close();
    };
    const shown = new AbortController();
    shownByTag.set(tag, notification);
    notification.onclose = () => {
      shown.abort();
      if (shownByTag.get(tag) === notification) shownByTag.delete(tag);
    };
    // It would stay for the next person to read.
    loginEnd.addEventListener("abort", () => notification.close(), { signal: shown.signal });
  } catch (error) {
    // Some phone browsers grant the permission and then allow notifications only to service workers.
    console.warn("[notifications] not shown", error);
  }
}
