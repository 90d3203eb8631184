import type { AppRuntime } from "../../../runtime/runtime.ts";
import type { Login } from "../../../session/login.ts";

/** Runs what the user has asked for, and tells of its failure. Gives nothing then. */
export async function attempt<Result>(
  app: AppRuntime,
  action: Login,
  whatFailed: string,
  work: () => Promise<Result>,
): Promise<Result | undefined> {
  const { status } = app.do;
  status.setErrorText("");
  try {
    return await status.whileBusy(work);
  } catch (error) {
    if (action.isCurrent()) status.showFailedAction(error, whatFailed);
    return undefined;
  }
}
