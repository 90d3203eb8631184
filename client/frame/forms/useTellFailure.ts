import { useEffect, useState } from "react";
import type { FailureTeller } from "../../core/requests/useFormRequest.ts";
import { useApp } from "../../runtime/context.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { statusLine } from "../status/statusLine.ts";

/** An error that goes sooner has not been read. */
const READ_MS = 1000;

export interface FailurePage extends FailureTeller {
  /** For each of its views: one may show how a request has ended that another began. Returns how to leave. */
  enter(): () => void;
}

export function createFailurePage(app: AppRuntime): FailurePage {
  const { account } = app;
  const line = app.slice(statusLine);
  let views = 0;
  let told = "";
  /** Tells of the last try's failure, once, if nobody can have read it on the page. */
  let tellUnread: (() => void) | undefined;

  return {
    enter() {
      views++;
      return () => {
        views--;
        tellUnread?.();
      };
    },
    tellFailure(failure, whatFailed) {
      const readAt = Date.now() + READ_MS;
      tellUnread = () => {
        if (views > 0) return;
        tellUnread = undefined;
        if (Date.now() >= readAt || account?.signal.aborted) return;
        app.do.status.showFailedAction(failure, whatFailed);
        told = line.get().errorText;
      };
      tellUnread();
    },
    dropFailure() {
      tellUnread = undefined;
      if (told && told === line.get().errorText) app.do.status.setErrorText("");
    },
  };
}

/** For a page that shows the failures of its requests: whoever leaves it too soon for that hears of them all the same. */
export function useTellFailure(shared?: FailurePage): FailureTeller {
  const app = useApp();
  const [own] = useState(() => createFailurePage(app));
  const page = shared ?? own;
  useEffect(() => page.enter(), [page]);
  return page;
}
