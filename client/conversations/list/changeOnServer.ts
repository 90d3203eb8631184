import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin } from "../../session/login.ts";

interface Change<Answer> {
  request(accessToken: string): Promise<Answer>;
  /** Runs only for a person who is still there. */
  apply(answer: Answer): unknown;
  /** For the error line, when the failure has no words of its own; or what to do instead. */
  failure: string | ((error: unknown) => void);
}

/** A change that the user asked for: the shell is busy while it runs, and says why when it fails. */
export async function changeOnServer<Answer>(app: AppRuntime, { request, apply, failure }: Change<Answer>) {
  const login = currentLogin(app);
  if (!login) return;
  app.do.status.setErrorText("");
  try {
    const answer = await app.do.status.whileBusy(() => request(login.accessToken));
    if (login.isCurrent()) await apply(answer);
  } catch (error) {
    if (!login.isCurrent()) return;
    if (typeof failure === "string") app.do.status.showFailedAction(error, failure);
    else failure(error);
  }
}
