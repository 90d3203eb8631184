import type { UpdaterState } from "../../../shared/desktop/bridge.ts";
import { defineSlice } from "../../runtime/slice.ts";

export const updater = defineSlice("updater", "device", () => ({
  updaterState: null as UpdaterState | null,
  updateInstallStarting: false,
}));
