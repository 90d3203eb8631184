import { useCallback } from "react";
import type { Call } from "../../../records/call.ts";
import { compactCallSubtitle } from "../../state/callTexts.ts";
import "./CallSubtitle.css";

const clocks = new Set<() => void>();
let ticker: ReturnType<typeof setInterval> | undefined;

/** "2 участника · 00:42", on a line of its own. A second that passes rewrites its text and redraws no view. */
export function CallSubtitle({ call }: { call: Call }) {
  const keepWritten = useCallback(
    (line: HTMLElement) => {
      const text = new Text();
      line.replaceChildren(text);
      return everySecond(() => {
        const subtitle = compactCallSubtitle(call, Date.now());
        if (text.data !== subtitle) text.data = subtitle;
      });
    },
    [call],
  );
  return <span ref={keepWritten} className="callSubtitle" />;
}

/** Starts at once. All clocks share one timer, so they turn together and in one frame. */
function everySecond(write: () => void): () => void {
  write();
  if (clocks.size === 0) ticker = setInterval(() => clocks.forEach((clock) => clock()), 1000);
  clocks.add(write);
  return () => {
    clocks.delete(write);
    if (clocks.size === 0) clearInterval(ticker);
  };
}
