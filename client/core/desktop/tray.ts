import type { Outcome, TrayStateUpdate } from "../../../shared/desktop/bridge.ts";
import { tellHost } from "./bridge.ts";

export function desktopUpdateTrayState(update: TrayStateUpdate): Promise<Outcome> {
  return tellHost((bridge) => bridge.updateTrayState(update));
}
