/*
 * Loads the rooms tab on demand, when space parts are requested.
 */
import type { Feature } from "../../runtime/runtime.ts";

export const meetingRoomsFeature: Feature = {
  spaceParts: async () => ({ tabs: [(await import("./roomsTab.ts")).roomsTab] }),
};
