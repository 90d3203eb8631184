import { useMemo, useState } from "react";
import { landingMessageId } from "../scroll/landing.ts";
import type { ThreadHistory } from "../threadInputs.ts";
import {
  fitTailWindow,
  growTailWindow,
  tailStart,
  tailWindowSize,
  unopenedTail,
  wholeWindow,
} from "./tailWindowRules.ts";

export function useTailWindow(history: ThreadHistory, following: boolean) {
  const { messages, focusMessageId, focusMessageAnchorId } = history;
  const targetId = focusMessageId || focusMessageAnchorId || landingMessageId(history);
  const [size] = useState(() => tailWindowSize(innerHeight));
  const [held, hold] = useState(unopenedTail);
  const tail = useMemo(
    () => fitTailWindow(held, messages, { size, following, targetId }),
    [held, messages, size, following, targetId],
  );
  if (tail !== held) hold(tail);
  return {
    start: tailStart(tail, messages),
    grow: () => hold(growTailWindow(tail, messages)),
    open: () => hold(wholeWindow),
  };
}
