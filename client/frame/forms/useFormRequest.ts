import { useEffect, useRef, useState } from "react";
import { ApiRequestError } from "../../core/requests/ApiRequestError.ts";
import { describeFailure } from "../../core/requests/networkErrors.ts";
import { useApp } from "../../runtime/context.ts";

const IDLE = { saving: false, error: "", code: "" };

/**
 * The one request of a dialog or a form: it runs once at a time. Its failure is shown in the form, and by the shell's
 * error line once the form has been left. `code` is the server's name for its refusal.
 */
export function useFormRequest(failureText: string) {
  const app = useApp();
  const [state, setState] = useState(IDLE);
  const running = useRef(false);
  const isShown = useRef(false);
  useEffect(() => {
    isShown.current = true;
    return () => void (isShown.current = false);
  }, []);

  async function run(request: () => Promise<unknown>, whatFailed = failureText): Promise<void> {
    if (running.current) return;
    running.current = true;
    setState({ ...IDLE, saving: true });
    const { account } = app;
    try {
      await request();
      setState(IDLE);
    } catch (failure) {
      const code = failure instanceof ApiRequestError ? failure.code : "";
      setState({ saving: false, error: describeFailure(failure, whatFailed), code });
      if (!isShown.current && !account?.signal.aborted) app.do.status.showFailedAction(failure, whatFailed);
    } finally {
      running.current = false;
    }
  }

  return { ...state, run };
}
