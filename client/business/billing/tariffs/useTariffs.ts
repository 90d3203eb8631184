import { apiListTariffs } from "../../../core/endpoints/billing.ts";
import type { TariffPlan } from "../../../records/billing.ts";
import { useServerData } from "../../../session/useServerData.ts";

const NONE: readonly TariffPlan[] = [];

/** Read whenever the section comes on screen, and anew once the account can be read again. Without them, nothing is offered. */
export function useTariffs(isCutOff: boolean): readonly TariffPlan[] {
  return useServerData(readTariffs, "Не удалось загрузить тарифы", Number(isCutOff)).data ?? NONE;
}

async function readTariffs(token: string): Promise<readonly TariffPlan[]> {
  return (await apiListTariffs(token)).tariffs ?? NONE;
}
