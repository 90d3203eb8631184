import type { DesktopBridge, DesktopEvent, Outcome } from "../../../shared/desktop/bridge.ts";
import { trimmedText } from "../../../shared/untrusted.ts";

/** Null in a browser. */
export function desktopBridge(): DesktopBridge | null {
  return globalThis.velmoDesktop ?? null;
}

export function isDesktop(): boolean {
  return desktopBridge() !== null;
}

export function clientKind(): "desktop" | "web" {
  return isDesktop() ? "desktop" : "web";
}

/** No host, an older host without the member, and a failed call all give the fallback. */
export async function askHost<Reply>(call: (bridge: DesktopBridge) => Promise<Reply>, fallback: Reply): Promise<Reply> {
  const bridge = desktopBridge();
  try {
    return (bridge && (await call(bridge))) ?? fallback;
  } catch {
    return fallback;
  }
}

export function tellHost(call: (bridge: DesktopBridge) => Promise<Outcome>): Promise<Outcome> {
  return askHost(call, { ok: false });
}

export function desktopApiBaseUrl(): string {
  return trimmedText(desktopBridge()?.apiBaseUrl);
}

export function desktopRealtimeBaseUrl(): string {
  return trimmedText(desktopBridge()?.realtimeBaseUrl).replace(/\/+$/, "");
}

export function desktopBridgePublicAppUrl(): string {
  return trimmedText(desktopBridge()?.publicAppUrl).replace(/\/+$/, "");
}

export function subscribeDesktopEvents(listener: (event: DesktopEvent) => void): () => void {
  const unsubscribe = desktopBridge()?.subscribe(listener);
  // It may itself be a listener, and the bridge refuses an event as an argument.
  return () => unsubscribe?.();
}

/** The host adds this token to requests for media. The empty text signs out. */
export function desktopSetAuthToken(token: string): Promise<Outcome> {
  return tellHost((bridge) => bridge.setAuthToken(token));
}

export function desktopOpenExternal(url: string): Promise<Outcome> {
  return tellHost((bridge) => bridge.openExternal(url));
}

export function desktopQuitAndInstallUpdate(): Promise<Outcome> {
  return tellHost((bridge) => bridge.quitAndInstallUpdate());
}
