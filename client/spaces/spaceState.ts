import { navigation } from "../frame/navigation/navigationState.ts";
import type { SpaceSnapshot } from "../records/space.ts";
import type { SpaceTelephony } from "../records/telephony.ts";
import type { AppRuntime } from "../runtime/runtime.ts";
import { defineSlice } from "../runtime/slice.ts";

/** The space whose pages are open. Its groups are missing until their tab, or a change, has brought them. */
export const openSpace = defineSlice("openSpace", "account", () => ({ spaceSnapshot: null as SpaceSnapshot | null }));

/** Changes nothing once another space's pages are open. */
export function storeSpaceTelephony(app: AppRuntime, spaceId: string, telephony: SpaceTelephony): void {
  app.slice(openSpace).set(({ spaceSnapshot: held }) => ({
    spaceSnapshot: held?.space.id === spaceId ? { ...held, telephony } : held,
  }));
}

/** The space of the page in the details pane: every such panel is named "space-…". */
export function shownSpaceId(app: AppRuntime): string | undefined {
  const panel = app.slice(navigation).get().detailsPanel;
  return panel?.type.startsWith("space-") && "spaceId" in panel ? panel.spaceId : undefined;
}

/** The `onClose` of every page of a space. */
export function closeSpacePages(app: AppRuntime): void {
  app.slice(openSpace).set({ spaceSnapshot: null });
}
