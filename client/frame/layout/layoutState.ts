import { readStored } from "../../core/storage/webStorage.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { defineSlice } from "../../runtime/slice.ts";

export type LayoutMode = "phone" | "tablet" | "desktop";

export const SIDEBAR_WIDTH_KEY = "velmo.chat.sidebar-width.v1";
export const SPACES_NAV_EXPANDED_KEY = "velmo.chat.spaces-nav-expanded.v1";
export const SIDEBAR_WIDTH = { min: 240, initial: 400, max: 420 } as const;

/** The window: its width class, what the user has resized, and whether it is in front. */
export const layout = defineSlice("layout", "device", () => ({
  layoutMode: currentLayoutMode(),
  sidebarWidth: readSidebarWidth(),
  spacesNavExpanded: readSpacesNavExpanded(),
  isBackground: isAppInBackground(),
}));

export function resizeSidebar(app: AppRuntime, width: number): void {
  app.slice(layout).set({ sidebarWidth: clampSidebarWidth(width) });
}

export function expandRail(app: AppRuntime, isExpanded: boolean): void {
  app.slice(layout).set({ spacesNavExpanded: isExpanded });
}

let comingForward: ReturnType<typeof setTimeout> | undefined;

/** A press that brings the window forward follows its focus, and is meant for what one sees: nothing moves before it. */
export function setInBackground(app: AppRuntime, isBackground: boolean): void {
  clearTimeout(comingForward);
  if (isBackground) app.slice(layout).set({ isBackground });
  else comingForward = setTimeout(() => app.slice(layout).set({ isBackground }), 50);
}

export function layoutModeForWidth(width: number): LayoutMode {
  return width <= 720 ? "phone" : width <= 1080 ? "tablet" : "desktop";
}

export function currentLayoutMode(): LayoutMode {
  return typeof window === "undefined" ? "desktop" : layoutModeForWidth(window.innerWidth);
}

/** A narrow screen that is touched: there a field with the focus has the keyboard cover what one reads. */
export function isTouchedPhone(): boolean {
  return currentLayoutMode() === "phone" && matchMedia("(pointer: coarse)").matches;
}

function clampSidebarWidth(width: number): number {
  return Math.min(Math.max(Math.round(width), SIDEBAR_WIDTH.min), SIDEBAR_WIDTH.max);
}

export function isAppInBackground(): boolean {
  return typeof document !== "undefined" && (document.visibilityState === "hidden" || !document.hasFocus());
}

function readSidebarWidth(): number {
  return clampSidebarWidth(Number(readStored(SIDEBAR_WIDTH_KEY)) || SIDEBAR_WIDTH.initial);
}

function readSpacesNavExpanded(): boolean {
  return readStored(SPACES_NAV_EXPANDED_KEY) === "true";
}
