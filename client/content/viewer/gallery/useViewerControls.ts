import { useEffect, useState } from "react";

const VIEWER_CONTROLS_HIDE_MS = 7000;

/** A tap hides the controls, and in full screen so does a mouse that rests. Another item or mode brings them back. */
export function useViewerControls(itemId: string, fullScreen: boolean) {
  const situation = `${itemId} ${fullScreen}`;
  const [controls, setControls] = useState({ situation, visible: true });
  if (controls.situation !== situation) setControls({ situation, visible: true });

  useEffect(() => {
    if (!fullScreen) return;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const show = (visible: boolean) => setControls((held) => (held.visible === visible ? held : { ...held, visible }));
    const wait = () => {
      clearTimeout(timer);
      timer = setTimeout(() => show(false), VIEWER_CONTROLS_HIDE_MS);
    };
    const wake = () => {
      show(true);
      wait();
    };
    const listening = new AbortController();
    const { signal } = listening;
    addEventListener("pointermove", wake, { signal });
    addEventListener("keydown", wake, { signal, capture: true });
    addEventListener("pointerup", wait, { signal });
    wait();
    return () => {
      listening.abort();
      clearTimeout(timer);
    };
  }, [fullScreen]);

  return { visible: controls.visible, toggle: () => setControls({ situation, visible: !controls.visible }) };
}
