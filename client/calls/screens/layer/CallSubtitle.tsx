import { useCallback } from "react";
import { serverNow } from "../../../../shared/serverClock.ts";
import type { Call } from "../../../records/call.ts";
import { activeCallSubtitle } from "../../state/callTexts.ts";
import type { AttendanceSnapshot } from "../../state/conferences/attendanceRules.ts";
import { everySecond } from "../everySecond.ts";
import "./CallSubtitle.css";

interface CallSubtitleProps {
  call: Call;
  attendance?: AttendanceSnapshot;
}

/** "2 участника · 00:42", on a line of its own. A second that passes rewrites its text and redraws no view. */
export function CallSubtitle({ call, attendance }: CallSubtitleProps) {
  const keepWritten = useCallback(
    (line: HTMLElement) => {
      const text = new Text();
      line.replaceChildren(text);
      return everySecond(() => {
        const subtitle = activeCallSubtitle(call, serverNow(), attendance);
        if (text.data !== subtitle) text.data = subtitle;
      });
    },
    [call, attendance],
  );
  return <span ref={keepWritten} className="callSubtitle" />;
}
