import { parseAppMessageLink } from "../../core/links/linkReaders.ts";
import type { DesktopEvent, LifecycleKind, NotificationAction } from "../../../shared/desktop/bridge.ts";
import { desktopQuitAndInstallUpdate, isDesktop, subscribeDesktopEvents } from "../../core/desktop/bridge.ts";
import { claimDeepLinks, getDesktopState } from "../../core/desktop/desktopState.ts";
import { desktopFocusWindow } from "../../core/desktop/windows.ts";
import type { AppRuntime, Feature } from "../../runtime/runtime.ts";
import { setInBackground } from "../../frame/layout/layoutState.ts";
import { openDeepLinkTarget } from "../navigation/deepLinks.ts";
import { updater } from "./updater.ts";

export interface DesktopHandlers {
  installUpdate(): Promise<void>;
}

declare module "../../runtime/runtime.ts" {
  interface Handlers {
    desktop: DesktopHandlers;
  }
}

const IN_BACKGROUND: Partial<Record<LifecycleKind, boolean>> = { focus: false, blur: true, hide: true, minimize: true };

export const desktopFeature: Feature = {
  handlers: { desktop: (app) => ({ installUpdate: () => installUpdate(app) }) },
  effects: [{ id: "followHost", inputs: () => [], run: (app) => (isDesktop() ? followHost(app) : undefined) }],
};

function followHost(app: AppRuntime): () => void {
  const stopEvents = subscribeDesktopEvents((event) => handleDesktopEvent(app, event));
  const stopLinks = claimDeepLinks((link) => openDeepLinkTarget(app, link));
  void getDesktopState().then((state) =>
    // An event that came meanwhile is newer.
    app.slice(updater).set(({ updaterState }) => ({ updaterState: updaterState ?? state?.updater ?? null })),
  );
  return () => {
    stopEvents();
    stopLinks();
  };
}

function handleDesktopEvent(app: AppRuntime, { channel, payload }: DesktopEvent): void {
  if (channel === "updater") {
    // After a failed install the button must come back.
    app
      .slice(updater)
      .set({ updaterState: payload, ...(payload.status === "error" && { updateInstallStarting: false }) });
  } else if (channel === "lifecycle") {
    const isBackground = IN_BACKGROUND[payload.kind];
    if (isBackground !== undefined) setInBackground(app, isBackground);
    if (payload.kind === "resume") app.do.realtime.reconnectRealtimeNow();
    if (payload.kind === "leave-full-screen")
      window.dispatchEvent(new CustomEvent("velmo-desktop-fullscreen-change", { detail: { fullScreen: false } }));
  } else if (channel === "notification-action" || channel === "tray-action") {
    followAction(app, payload);
  }
}

function followAction(app: AppRuntime, request: NotificationAction): void {
  const { url, conversationId } = request;
  if (url) openDeepLinkTarget(app, url);
  if (!conversationId?.trim()) return void app.do.outsideCalls.followCallAction(request);
  // The chat alone would take the place of the comment that the address leads to.
  if (!url || !parseAppMessageLink(url)?.discussionId)
    app.do.navigation.beginMessageNavigation(conversationId.trim(), "");
  void desktopFocusWindow();
}

async function installUpdate(app: AppRuntime): Promise<void> {
  app.slice(updater).set({ updateInstallStarting: true });
  const reply = await desktopQuitAndInstallUpdate();
  if (reply.ok) return;
  app.slice(updater).set({ updateInstallStarting: false });
  app.do.status.setErrorText("Не удалось запустить установку обновления.");
}
