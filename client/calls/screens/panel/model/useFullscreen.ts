import { type RefObject, useEffect, useEffectEvent, useRef, useState } from "react";
import { isDesktop } from "../../../../core/desktop/bridge.ts";
import { isSameRecord } from "../../../../records/sameRecord.ts";
import type { CallPanelProps } from "../CallPanelProps.ts";
import type { CallFlags } from "./flagRules.ts";

export type FullscreenTarget = { kind: "screen-share" | "room" } | { kind: "participant"; identity: string };

export interface Fullscreen {
  target: FullscreenTarget | null;
  toggleScreenShareFullscreen(): void;
  toggleRoomFullscreen(): void;
  toggleParticipantFullscreen(identity: string): void;
  /** Whoever was alone on the screen gives it to what everybody shares. */
  showSharedSurface(): void;
  exitFullscreenTarget(): void;
  /** For a target whose subject is gone. */
  dropTarget(): void;
}

/** Some systems animate the way into full screen, and lay the window over the compact one at its end. */
const FULLSCREEN_SETTLES_MS = 450;

/** A browser puts the panel on the whole screen, the desktop app its window. */
export function useFullscreen(
  props: CallPanelProps,
  panel: RefObject<HTMLElement | null>,
  flags: CallFlags,
  hasSharedSurface: boolean,
): Fullscreen {
  const [target, setTarget] = useState<FullscreenTarget | null>(null);
  /** The target for which the desktop window was last asked to fill the screen. */
  const windowTarget = useRef<FullscreenTarget>(null);
  const dropTarget = () => setTarget(null);
  if (target && (flags.ended || (target.kind === "screen-share" && !hasSharedSurface))) dropTarget();

  async function fillScreenWithWindow(next: FullscreenTarget) {
    windowTarget.current = next;
    const showCompactWindow = () => {
      if (next.kind === "screen-share" && windowTarget.current === next) props.onOpenMiniWindow({ hideMain: false });
    };
    showCompactWindow();
    await props.onDesktopFullscreenChange(true);
    showCompactWindow();
    setTimeout(showCompactWindow, FULLSCREEN_SETTLES_MS);
  }

  function enterFullscreenTarget(next: FullscreenTarget) {
    // Asked for from the compact window, while nothing of the call shows in this one.
    if (props.presentation === "hidden") props.onRestore?.();
    setTarget(next);
    if (isDesktop()) void fillScreenWithWindow(next);
    else if (document.fullscreenElement !== panel.current) panel.current?.requestFullscreen?.().catch(logRefusal);
  }

  async function exitFullscreenTarget() {
    dropTarget();
    if (!windowTarget.current) return;
    windowTarget.current = null;
    await props.onDesktopFullscreenChange(false);
    // While the call is minimised, the compact window is all that shows it.
    if (target?.kind !== "room" && props.presentation === "full") props.onCloseMiniWindow();
  }

  function toggle(next: FullscreenTarget) {
    if (isSameRecord(target, next)) void exitFullscreenTarget();
    else enterFullscreenTarget(next);
  }

  const giveScreenBack = useEffectEvent((element: HTMLElement | null) => {
    if (windowTarget.current) props.onDesktopFullscreenChange(false);
    windowTarget.current = null;
    if (element && document.fullscreenElement === element) document.exitFullscreen().catch(logRefusal);
  });
  const exit = useEffectEvent(() => void exitFullscreenTarget());
  const isSet = target !== null;

  useEffect(() => {
    if (!isSet) return;
    const element = panel.current;
    const listening = new AbortController();
    const { signal } = listening;
    document.addEventListener("fullscreenchange", () => document.fullscreenElement || setTarget(null), { signal });
    addEventListener("velmo-desktop-fullscreen-change", (event) => hasLeftFullscreen(event) && setTarget(null), {
      signal,
    });
    addEventListener("keydown", (event) => event.key === "Escape" && !event.defaultPrevented && exit(), { signal });
    return () => {
      listening.abort();
      giveScreenBack(element);
    };
  }, [isSet, panel]);

  // Minimising gives the screen back; a call that is small already may still take it.
  const isFull = props.presentation === "full";
  const [wasFull, setWasFull] = useState(isFull);
  if (wasFull !== isFull) {
    setWasFull(isFull);
    if (!isFull) dropTarget();
  }

  return {
    target,
    toggleScreenShareFullscreen: () => toggle({ kind: "screen-share" }),
    toggleRoomFullscreen: () => toggle({ kind: "room" }),
    toggleParticipantFullscreen: (identity) => toggle({ kind: "participant", identity }),
    showSharedSurface: () => target?.kind === "participant" && setTarget({ kind: "screen-share" }),
    exitFullscreenTarget: () => void exitFullscreenTarget(),
    dropTarget,
  };
}

function hasLeftFullscreen(event: Event): boolean {
  return event instanceof CustomEvent && event.detail?.fullScreen === false;
}

/** The chosen layout still fills the page. */
function logRefusal(error: unknown): void {
  console.info("The browser refused to change full screen", error);
}
