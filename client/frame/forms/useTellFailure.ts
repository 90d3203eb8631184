import { useEffect, useRef } from "react";
import type { KeptRequest } from "../../core/requests/useFormRequest.ts";
import { useApp } from "../../runtime/context.ts";

/** For a page that shows the failures of its requests: whoever has left it by then hears of them all the same. */
export function useTellFailure(): Pick<KeptRequest, "tellFailure"> {
  const app = useApp();
  const { account } = app;
  const isShown = useRef(false);
  useEffect(() => {
    isShown.current = true;
    return () => void (isShown.current = false);
  }, []);
  return {
    tellFailure(failure, whatFailed) {
      if (!isShown.current && !account?.signal.aborted) app.do.status.showFailedAction(failure, whatFailed);
    },
  };
}
