import { activeSessionId } from "../../calls/state/callView.ts";
import type { AppRuntime, Effect } from "../../runtime/runtime.ts";
import { isSignedIn } from "../../session/sessionState.ts";
import { isAppInBackground, layout, setInBackground } from "../../frame/layout/layoutState.ts";

const SCROLL_LOCK_CLASS = "phone-shell-scroll-locked";
const PRESENCE_CHECK_MS = 5 * 60_000;

export const layoutEffects: readonly Effect[] = [
  { id: "noticeAbsence", inputs: () => [], run: noticeAbsence },
  {
    id: "pinToPhoneViewport",
    inputs: (app) => [isPhone(app) && isSignedIn(app)],
    run: (app) => (isPhone(app) && isSignedIn(app) ? pinToVisualViewport() : undefined),
  },
];

function isPhone(app: AppRuntime): boolean {
  return app.slice(layout).get().layoutMode === "phone";
}

/**
 * Whoever has touched neither mouse nor keys from one look to the next is not there, and reads nothing of what comes.
 * In a call one may only listen.
 */
function noticeAbsence(app: AppRuntime): () => void {
  const listening = new AbortController();
  let isTouched = true;
  const onTouch = () => {
    if (!isTouched) setInBackground(app, isAppInBackground());
    isTouched = true;
  };
  for (const type of ["pointermove", "pointerdown", "wheel", "keydown"])
    window.addEventListener(type, onTouch, { passive: true, capture: true, signal: listening.signal });
  const looking = setInterval(() => {
    if (!isTouched && !activeSessionId(app)) setInBackground(app, true);
    isTouched = false;
  }, PRESENCE_CHECK_MS);
  return () => {
    clearInterval(looking);
    listening.abort();
  };
}

/** Keeps the page inside what the on-screen keyboard leaves of the window. */
function pinToVisualViewport(): () => void {
  const { documentElement: page, body } = document;
  const listening = new AbortController();
  const { signal } = listening;
  let frame = 0;
  const measure = () => {
    frame = 0;
    page.style.setProperty("--phone-viewport-height", `${Math.round(visualViewport?.height ?? innerHeight)}px`);
    page.style.setProperty("--phone-viewport-offset-top", `${Math.round(visualViewport?.offsetTop ?? 0)}px`);
  };
  const measureSoon = () => void (frame ||= requestAnimationFrame(measure));
  window.addEventListener("resize", measureSoon, { signal });
  window.addEventListener("orientationchange", measureSoon, { signal });
  visualViewport?.addEventListener("resize", measureSoon, { signal });
  for (const element of [page, body]) element.classList.add(SCROLL_LOCK_CLASS);
  measure();
  return () => {
    listening.abort();
    cancelAnimationFrame(frame);
    for (const element of [page, body]) element.classList.remove(SCROLL_LOCK_CLASS);
    page.style.removeProperty("--phone-viewport-height");
    page.style.removeProperty("--phone-viewport-offset-top");
  };
}
