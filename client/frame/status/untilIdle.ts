import type { AppRuntime } from "../../runtime/runtime.ts";
import { statusLine } from "./statusLine.ts";

/** For what is sent with Enter, which no disabled button holds back: it follows the work that is under way. */
export function untilIdle(app: AppRuntime): Promise<void> {
  const { store } = app.slice(statusLine);
  return new Promise((resolve) => {
    if (!store.getState().busy) return resolve();
    const stop = store.subscribe(({ busy }) => {
      if (busy) return;
      stop();
      resolve();
    });
  });
}
