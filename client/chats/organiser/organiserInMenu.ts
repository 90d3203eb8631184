import type { DetailsPanel } from "../../frame/navigation/navigationState.ts";
import { defineSlice } from "../../runtime/slice.ts";

/** The organiser's page of the open group, while the header has no room for its button and the menu leads there. */
export const organiserInMenu = defineSlice("organiserInMenu", "account", () => ({
  page: null as DetailsPanel<"event-organizer"> | null,
}));
