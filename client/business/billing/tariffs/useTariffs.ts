import { apiListTariffs } from "../../../core/endpoints/billing.ts";
import type { TariffPlan } from "../../../records/billing.ts";
import { useServerData } from "../../../session/useServerData.ts";

const NONE: readonly TariffPlan[] = [];

/** Read whenever the section comes on screen. Without them, nothing is offered. */
export function useTariffs(): readonly TariffPlan[] {
  return useServerData(readTariffs, "Не удалось загрузить тарифы").data ?? NONE;
}

async function readTariffs(token: string): Promise<readonly TariffPlan[]> {
  return (await apiListTariffs(token)).tariffs ?? NONE;
}
