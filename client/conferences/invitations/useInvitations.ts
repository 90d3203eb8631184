import { useEffect, useState } from "react";
import { planningErrorText } from "../../calls/state/conferences/planningTexts.ts";
import { apiListConferenceInvitations } from "../../core/endpoints/conferencePlanning.ts";
import { useFormRequest } from "../../frame/forms/useFormRequest.ts";
import type { Conference } from "../../records/conference.ts";
import type { ConferenceInvitation } from "../../records/conferencePlan.ts";
import { useApp } from "../../runtime/context.ts";
import { currentLogin } from "../../session/login.ts";

/** How long a letter may be on its way before one looks again. */
const DELIVERY_WAIT_MS = 10_000;

/** Who is invited, read anew whenever the plan changes or a letter is still on its way. */
export function useInvitations({ id, planning }: Conference) {
  const app = useApp();
  const [invitations, setInvitations] = useState<readonly ConferenceInvitation[]>();
  const [settled, setSettled] = useState("");
  const [error, setError] = useState("");
  const { saving: busy, run } = useFormRequest("Не удалось изменить встречу");
  const [round, setRound] = useState(0);
  const hasPlan = planning !== undefined;
  const wantedState = `${planning?.revision}:${round}`;
  const reload = () => setRound((last) => last + 1);

  useEffect(() => {
    const login = currentLogin(app);
    if (!hasPlan || !login) return;
    let wanted = true;
    apiListConferenceInvitations(login.accessToken, id)
      .then(
        (reply) => {
          if (!wanted) return;
          setInvitations(reply.invitations ?? []);
          setError("");
        },
        () => wanted && setError("Не удалось загрузить приглашения."),
      )
      .finally(() => wanted && setSettled(wantedState));
    return () => void (wanted = false);
  }, [app, id, hasPlan, wantedState]);

  const awaitsDelivery = invitations?.some(({ email, delivery_status }) => email && delivery_status === "queued");
  useEffect(() => {
    if (!awaitsDelivery) return;
    const timer = setTimeout(reload, DELIVERY_WAIT_MS);
    return () => clearTimeout(timer);
  }, [awaitsDelivery, invitations]);

  /** One at a time. The list follows when it has succeeded. */
  function change(request: (accessToken: string) => Promise<unknown>) {
    const login = currentLogin(app);
    if (!login) return;
    void run(async () => {
      setError("");
      await request(login.accessToken).catch((failure: unknown) => {
        setError(planningErrorText(failure));
        throw failure;
      });
      reload();
    });
  }

  return { invitations, loading: hasPlan && settled !== wantedState, error, busy, reload, change };
}
