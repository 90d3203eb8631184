// The host hands its waiting deep links to whoever reads its state first, and that is rarely the shell.
// So every read goes through here, and links are kept until the shell claims them.
import type { DesktopState } from "../../../shared/desktop/bridge.ts";
import { trimmedText } from "../../../shared/untrusted.ts";
import { askHost, isDesktop, subscribeDesktopEvents } from "./bridge.ts";

export type ClientPlatform = "web" | "desktop" | "desktop-macos" | "desktop-windows" | "desktop-linux";

const PLATFORMS = new Map<string, ClientPlatform>([
  ["darwin", "desktop-macos"],
  ["win32", "desktop-windows"],
  ["linux", "desktop-linux"],
]);

const unclaimedLinks: string[] = [];
let claimant: ((url: string) => void) | null = null;
let collecting = false;

/** Deep links are not in the answer: they go to `claimDeepLinks`. */
export async function getDesktopState(): Promise<DesktopState | null> {
  const state = await askHost<DesktopState | null>((bridge) => bridge.getState(), null);
  if (!state) return null;
  for (const url of state.pendingDeepLinks ?? []) receiveLink(url);
  return { ...state, pendingDeepLinks: [] };
}

export async function clientPlatform(): Promise<ClientPlatform> {
  if (!isDesktop()) return "web";
  return PLATFORMS.get(trimmedText((await getDesktopState())?.platform)) ?? "desktop";
}

/** Must be the page's first subscriber, since the host gives early links to that one. Lasts as long as the page. */
export function collectDeepLinks(): void {
  if (collecting || !isDesktop()) return;
  collecting = true;
  subscribeDesktopEvents((event) => {
    if (event.channel === "deep-link") receiveLink(event.payload.url);
  });
  void getDesktopState();
}

/** Gives `open` the kept links and all later ones, each once, until the returned function is called. */
export function claimDeepLinks(open: (url: string) => void): () => void {
  claimant = open;
  for (const url of unclaimedLinks.splice(0)) open(url);
  collectDeepLinks();
  return () => {
    if (claimant === open) claimant = null;
  };
}

function receiveLink(url: string): void {
  if (claimant) claimant(url);
  else unclaimedLinks.push(url);
}
