/*
 * Gathers the tabs and menu commands of a space's page from this folder's neighbours and from the
 * app's features. The page gets null while the features load, then one merged, ordered set. A
 * complete set is kept in a resource, from which later pages start without waiting.
 */
import { useEffect, useState } from "react";
import { SPACE_TABS } from "../../records/space.ts";
import { useApp } from "../../runtime/context.ts";
import { defineResource, type AppRuntime } from "../../runtime/runtime.ts";
import { agentsTab } from "../agents/AgentsTab.tsx";
import { foldersTab } from "../folders/FoldersTab.tsx";
import { groupsTab } from "../groups/GroupsTab.tsx";
import { membersTab } from "../members/MembersTab.tsx";
import type { SpaceParts, SpaceTab } from "./SpaceTab.ts";

/**
 * The order here does not decide the order on the page, as the merged list is sorted by
 * SPACE_TABS.
 */
const OWN_TABS: readonly SpaceTab[] = [membersTab, groupsTab, agentsTab, foldersTab];

/** What the features above add, once all of it has loaded: the page then opens with it at once. */
const knownParts = defineResource("spaceParts", "device", () => ({ parts: null as Required<SpaceParts> | null }));

/** Null until the features above have said what they add. One whose code does not load is left out. */
export function useSpaceParts(): Required<SpaceParts> | null {
  const app = useApp();
  const [parts, setParts] = useState(() => app.resource(knownParts).parts);
  useEffect(() => {
    if (app.resource(knownParts).parts) return;
    // Keeps a page that has closed meanwhile from setting state; the loading itself goes on and
    // can still fill the resource.
    let wanted = true;
    void loadSpaceParts(app).then((loaded) => wanted && setParts(loaded));
    return () => void (wanted = false);
  }, [app]);
  return parts;
}

async function loadSpaceParts(app: AppRuntime): Promise<Required<SpaceParts>> {
  // A feature without `spaceParts` settles as fulfilled with undefined, and is dropped below
  // without counting as a failure.
  const added = await Promise.allSettled(app.features.map((feature) => feature.spaceParts?.()));
  const loaded = added.flatMap((result) => (result.status === "fulfilled" ? (result.value ?? []) : []));
  const tabs = [...OWN_TABS, ...loaded.flatMap((parts) => parts.tabs ?? [])];
  const parts = {
    tabs: tabs.toSorted((one, other) => SPACE_TABS.indexOf(one.id) - SPACE_TABS.indexOf(other.id)),
    commands: loaded.flatMap(({ commands = [] }) => commands),
  };
  const failures = added.filter((result) => result.status === "rejected");
  // An incomplete set is returned but not kept. If one feature of three fails, this page shows the
  // other two, and the next page to open asks all three again.
  if (failures.length === 0) app.resource(knownParts).parts = parts;
  for (const { reason } of failures) console.warn("[spaces] a section was not loaded", reason);
  return parts;
}
