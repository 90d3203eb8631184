import { PERFORMANCE_MONITOR_ENABLED } from "../../core/config/buildSettings.ts";
import type { Effect, Feature } from "../../runtime/runtime.ts";

const monitorPerformance: Effect = {
  id: "monitorPerformance",
  inputs: () => [],
  run(app) {
    const watching = import("./watchPerformance.ts").then(({ watchPerformance }) => watchPerformance(app));
    return () => void watching.then((stop) => stop());
  },
};

/** In a build that asks for it, developers read the figures from `velmoPerformance` in the console. */
export const performanceFeature: Feature = { effects: PERFORMANCE_MONITOR_ENABLED ? [monitorPerformance] : [] };
