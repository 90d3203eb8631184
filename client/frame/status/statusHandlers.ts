import { messageOf } from "../../../shared/untrusted.ts";
import { describeFailure, isNetworkErrorMessage } from "../../core/requests/networkErrors.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { statusLine } from "./statusLine.ts";

export interface StatusHandlers {
  setStatusText(text: string): void;
  setErrorText(text: string): void;
  /** Shows the failure's own message, or the fallback when that was not written for users. */
  showError(error: unknown, fallback: string): void;
  /** For what the user has asked for and nothing else marks as failed: it speaks of a lost connection too. */
  showFailedAction(error: unknown, whatFailed: string): void;
  /** An empty text removes the notice. */
  setNotice(text: string): void;
  /** Removes only that notice, so a late timer never takes a newer one away. */
  dismissNotice(id: number): void;
  /** The shell is busy for as long as any such work runs. */
  whileBusy<T>(work: () => Promise<T>): Promise<T>;
}

declare module "../../runtime/runtime.ts" {
  interface Handlers {
    status: StatusHandlers;
  }
}

export function createStatusHandlers(app: AppRuntime): StatusHandlers {
  const line = app.slice(statusLine);
  let lastNoticeId = 0;
  let busyCount = 0;
  return {
    setStatusText: (statusText) => line.set({ statusText }),
    setErrorText: (errorText) => line.set({ errorText }),
    showError(error, fallback) {
      // A lost connection keeps its own words, by which the shell knows to refresh instead of showing it.
      const message = messageOf(error);
      line.set({ errorText: isNetworkErrorMessage(message) ? message : describeFailure(error, fallback) });
    },
    showFailedAction(error, whatFailed) {
      const lead = isNetworkErrorMessage(messageOf(error)) ? `${whatFailed.replace(/\.$/, "")}. ` : "";
      line.set({ errorText: lead + describeFailure(error, whatFailed) });
    },
    setNotice: (text) => line.set({ notice: text ? { id: ++lastNoticeId, text } : null }),
    dismissNotice(id) {
      if (line.get().notice?.id === id) line.set({ notice: null });
    },
    async whileBusy(work) {
      line.set({ busy: ++busyCount > 0 });
      try {
        return await work();
      } finally {
        line.set({ busy: --busyCount > 0 });
      }
    },
  };
}
