import { useEffect, useState } from "react";
import { apiListTariffs } from "../../../core/endpoints/billing.ts";
import type { TariffPlan } from "../../../records/billing.ts";
import { useApp } from "../../../runtime/context.ts";
import { currentLogin } from "../../../session/login.ts";

/** Read whenever the section comes on screen. Without them, nothing is offered. */
export function useTariffs(): readonly TariffPlan[] {
  const app = useApp();
  const [tariffs, setTariffs] = useState<readonly TariffPlan[]>([]);
  useEffect(() => {
    let wanted = true;
    const login = currentLogin(app);
    if (login) {
      apiListTariffs(login.accessToken).then(
        (answer) => wanted && setTariffs(answer.tariffs ?? []),
        (error: unknown) => console.warn("[billing] the tariffs were not read", error),
      );
    }
    return () => void (wanted = false);
  }, [app]);
  return tariffs;
}
