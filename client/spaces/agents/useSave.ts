import { useEffect, useRef } from "react";
import { useFormRequest } from "../../core/requests/useFormRequest.ts";
import { useApp } from "../../runtime/context.ts";
import { currentLogin } from "../../session/login.ts";
import type { Unanswered } from "../createOnce.ts";
import { loadSpaceAgentsSection } from "./agentLoading.ts";

interface Save<Answer> {
  /** `unanswered` is for `createOnce`, and lasts as long as the form. */
  request(token: string, unanswered: Unanswered[]): Promise<Answer>;
  savedText: string;
  failureText: string;
  /** Said when the save has worked, but the lists could not be read again. */
  staleText: string;
  onSaved(answer: Answer): void;
}

/** Saves an agent, a skill or a tool server, one at a time, and reads the space's lists again. */
export function useSave(spaceId: string) {
  const app = useApp();
  const { saving, error, run } = useFormRequest("Не удалось сохранить");
  const unanswered = useRef<Unanswered[]>([]);
  const isShown = useRef(false);
  useEffect(() => {
    isShown.current = true;
    return () => void (isShown.current = false);
  }, []);

  function save<Answer>({ request, savedText, failureText, staleText, onSaved }: Save<Answer>): void {
    const login = currentLogin(app);
    if (!login) return;
    const { status } = app.do;
    void run(async () => {
      status.setErrorText("");
      const answer = await request(login.accessToken, unanswered.current).catch((failure: unknown) => {
        if (!isShown.current && login.isCurrent()) status.showFailedAction(failure, failureText);
        throw failure;
      });
      // From here on it is saved: calling it a failure would invite a second copy.
      await loadSpaceAgentsSection(app, spaceId).catch((failure: unknown) => {
        console.warn("[agents] the lists were not read after a save", failure);
        if (login.isCurrent()) status.setErrorText(staleText);
      });
      if (!login.isCurrent()) return;
      status.setStatusText(savedText);
      onSaved(answer);
    }, failureText);
  }

  return { saving, error, save, isShown: () => isShown.current };
}
