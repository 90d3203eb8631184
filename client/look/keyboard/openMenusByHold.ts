const HOLD_MS = 500;
const STILL_PX = 10;

type Finger = Pick<Touch, "target" | "clientX" | "clientY">;

/** Safari on a phone tells no page of a long press, and nothing else opens the menus of messages and chats there. */
export function openMenusByHold(): void {
  if (!CSS.supports("-webkit-touch-callout", "none")) return;
  let start: Finger | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let opened = false;

  function openMenu({ target, clientX, clientY }: Finger) {
    const place = { bubbles: true, cancelable: true, button: 2, clientX, clientY, view: window };
    // Whoever opens a menu of its own prevents the browser's.
    opened = !target.dispatchEvent(new MouseEvent("contextmenu", place));
  }

  addEventListener(
    "touchstart",
    ({ touches: [first, second] }) => {
      clearTimeout(timer);
      opened = false;
      // Safari moves its own object along with the finger.
      start = first && { target: first.target, clientX: first.clientX, clientY: first.clientY };
      if (start && !second) timer = setTimeout(openMenu, HOLD_MS, start);
    },
    { passive: true },
  );
  addEventListener(
    "touchmove",
    ({ touches: [now] }) => {
      if (start && now && Math.hypot(now.clientX - start.clientX, now.clientY - start.clientY) > STILL_PX)
        clearTimeout(timer);
    },
    { passive: true },
  );
  addEventListener("touchcancel", () => clearTimeout(timer));
  addEventListener("touchend", (event) => {
    clearTimeout(timer);
    // Or the finger would press what it has held.
    if (opened) event.preventDefault();
  });
}
