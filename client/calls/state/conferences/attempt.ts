import type { AppRuntime } from "../../../runtime/runtime.ts";
import type { Login } from "../../../session/login.ts";

/** Runs what the user has asked for and waits for, and tells of its failure. Gives nothing then. */
export function attempt<Result>(app: AppRuntime, action: Login, whatFailed: string, work: () => Promise<Result>) {
  return attemptBehind(app, action, whatFailed, () => app.do.status.whileBusy(work));
}

/** Nobody waits for the end of it: a busy shell would lock the form that the user goes back to. */
export async function attemptBehind<Result>(
  app: AppRuntime,
  action: Login,
  whatFailed: string,
  work: () => Promise<Result>,
): Promise<Result | undefined> {
  const { status } = app.do;
  status.setErrorText("");
  try {
    return await work();
  } catch (error) {
    if (action.isCurrent()) status.showFailedAction(error, whatFailed);
    return undefined;
  }
}
