import { isDesktop } from "../../core/desktop/bridge.ts";
import { desktopShowNotification } from "../../core/desktop/notifications.ts";

export interface SystemNotificationRequest {
  title: string;
  body: string;
  /** One visible notification per tag. */
  tag: string;
  /** What the host opens, and what it reports back, on a click. */
  url: string;
  action: { conversationId: string };
  /** A browser's notifications always are. */
  silent?: boolean;
  /** A click on a browser's notification. */
  onClick(): void;
  /** The host neither showed it nor had shown it before. */
  onUndelivered?(): void;
}

export function showSystemNotification(request: SystemNotificationRequest): void {
  if (isDesktop()) void showThroughHost(request);
  else showInBrowser(request);
}

export function askForNotificationPermission(): void {
  if (!isDesktop() && globalThis.Notification?.permission === "default") void Notification.requestPermission();
}

async function showThroughHost({
  title,
  body,
  tag,
  url,
  action,
  silent = false,
  onUndelivered,
}: SystemNotificationRequest) {
  const reply = await desktopShowNotification({ title, body, tag, url, action, silent, urgency: "normal" });
  if (!reply.delivered && !reply.deduplicated) onUndelivered?.();
}

function showInBrowser({ title, body, tag, onClick }: SystemNotificationRequest): void {
  if (globalThis.Notification?.permission !== "granted") return;
  try {
    const notification = new Notification(title, { body, tag, silent: true });
    notification.onclick = () => {
      window.focus();
      onClick();
      notification.close();
    };
  } catch (error) {
    // Some phone browsers grant the permission and then allow notifications only to service workers.
    console.warn("[notifications] not shown", error);
  }
}
