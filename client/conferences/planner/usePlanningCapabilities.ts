import { useEffect } from "react";
import { loadPlanningCapabilities } from "../../calls/state/conferences/planningCapabilities.ts";
import { useOnReconnect } from "../../frame/realtime/useOnReconnect.ts";
import { useApp } from "../../runtime/context.ts";

/** For a view that offers only what can be planned, which is nothing for as long as nobody knows. */
export function usePlanningCapabilities(): void {
  const app = useApp();
  useEffect(() => void loadPlanningCapabilities(app), [app]);
  useOnReconnect(() => void loadPlanningCapabilities(app));
}
