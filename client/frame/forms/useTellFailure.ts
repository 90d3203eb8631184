import type { KeptRequest } from "../../core/requests/useFormRequest.ts";
import { useApp } from "../../runtime/context.ts";
import { useIsShown } from "./useIsShown.ts";

/** For a page that shows the failures of its requests: whoever has left it by then hears of them all the same. */
export function useTellFailure(): Pick<KeptRequest, "tellFailure"> {
  const app = useApp();
  const { account } = app;
  const isShown = useIsShown();
  return {
    tellFailure(failure, whatFailed) {
      if (!isShown() && !account?.signal.aborted) app.do.status.showFailedAction(failure, whatFailed);
    },
  };
}
