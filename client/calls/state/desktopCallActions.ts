import { isOneOf } from "../../../shared/untrusted.ts";
import { parseLinkUrl } from "../../core/links/linkReaders.ts";

/** A window event for the call panel, which alone holds the media room. Its detail is the host's request. */
export const DESKTOP_CALL_ACTION_EVENT = "velmo-desktop-call-action";

const PANEL_ACTIONS = [
  "toggle-microphone",
  "toggle-camera",
  "toggle-screen-share",
  "start-screen-share",
  "toggle-fullscreen",
] as const;

const LINK_ACTIONS = ["answer-call", "answer-audio", "answer-video", ...PANEL_ACTIONS] as const;

export type PanelAction = (typeof PANEL_ACTIONS)[number];
export type DesktopCallAction = (typeof LINK_ACTIONS)[number];

export function isPanelAction(action: unknown): action is PanelAction {
  return isOneOf(PANEL_ACTIONS, action);
}

export function readDesktopCallAction(link = ""): DesktopCallAction | "" {
  const action = firstValue(link, ["desktopAction", "desktop_action", "callAction", "call_action"]);
  return isOneOf(LINK_ACTIONS, action) ? action : "";
}

export function readScreenSourceParam(link = ""): string {
  return firstValue(link, ["screenSource", "screen_source"]);
}

function firstValue(link: string, names: readonly string[]): string {
  const query = parseLinkUrl(link)?.searchParams;
  return names.map((name) => query?.get(name)?.trim()).find(Boolean) ?? "";
}
