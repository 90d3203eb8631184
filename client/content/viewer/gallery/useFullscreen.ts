import { useEffect, useEffectEvent, useRef, useState, type RefObject } from "react";
import { isDesktop, subscribeDesktopEvents } from "../../../core/desktop/bridge.ts";
import { desktopSetWindowFullscreen } from "../../../core/desktop/windows.ts";

const VIEWER_ESCAPE_GRACE_MS = 1000;

/** On the desktop the whole window fills the screen, in a browser the element, and where neither can, the page. */
export function useFullscreen(element: RefObject<HTMLElement | null>) {
  const [active, setActive] = useState(false);
  const leftAt = useRef(-Infinity);

  const noteLeft = useEffectEvent(() => {
    if (!active) return;
    leftAt.current = performance.now();
    setActive(false);
  });
  // A browser leaves by itself when the element goes.
  const leaveWithViewer = useEffectEvent(() => active && isDesktop() && desktopSetWindowFullscreen(false));

  useEffect(() => {
    const followDocument = () => document.fullscreenElement ?? noteLeft();
    document.addEventListener("fullscreenchange", followDocument);
    const unsubscribe = subscribeDesktopEvents(({ channel, payload }) => {
      if (channel === "lifecycle" && payload.kind === "leave-full-screen") noteLeft();
    });
    return () => {
      document.removeEventListener("fullscreenchange", followDocument);
      unsubscribe();
      void leaveWithViewer();
    };
  }, []);

  async function set(fullScreen: boolean) {
    try {
      await askPlatform(fullScreen, element.current);
      if (!fullScreen) leftAt.current = performance.now();
      setActive(fullScreen);
      if (element.current) element.current.focus({ preventScroll: true });
      else if (fullScreen) await askPlatform(false, null);
    } catch (error) {
      console.warn("Failed to toggle attachment fullscreen", error);
    }
  }

  return {
    active,
    toggle: () => set(!active),
    /** The Escape that ended the full screen, or its echo, must not close the viewer too. */
    justLeft: () => performance.now() - leftAt.current < VIEWER_ESCAPE_GRACE_MS,
  };
}

async function askPlatform(fullScreen: boolean, element: HTMLElement | null): Promise<void> {
  if (isDesktop()) {
    if (!(await desktopSetWindowFullscreen(fullScreen)).ok) throw new Error("The host did not confirm");
  } else if (fullScreen && document.fullscreenEnabled) {
    await element?.requestFullscreen();
  } else if (document.fullscreenElement) {
    await document.exitFullscreen();
  }
}
