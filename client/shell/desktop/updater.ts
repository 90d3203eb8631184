import type { UpdaterState } from "../../../shared/desktop/bridge.ts";
import { defineSlice } from "../../runtime/slice.ts";

export const updater = defineSlice("updater", "device", () => ({
  updaterState: null as UpdaterState | null,
  updateInstallStarting: false,
}));

/** What the update button says and whether it can be pressed; null while there is no update. */
export function describeUpdate(state: UpdaterState | null): { label: string; ready: boolean } | null {
  if (!state) return null;
  const version = state.version.trim();
  if (state.readyToRestart || state.status === "downloaded") {
    return { label: version ? `Обновить до ${version}` : "Установить обновление", ready: true };
  }
  if (state.status === "downloading") {
    const percent = Math.min(Math.max(Math.round(state.downloadPercent) || 0, 0), 100);
    return { label: `Скачиваем ${percent}%`, ready: false };
  }
  if (state.status !== "available") return null;
  return { label: version ? `Доступна версия ${version}` : "Доступно обновление", ready: false };
}
