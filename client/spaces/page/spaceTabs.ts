import { useEffect, useState } from "react";
import type { SpaceSettingsTab } from "../../records/space.ts";
import { useApp } from "../../runtime/context.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { agentsTab } from "../agents/AgentsTab.tsx";
import { foldersTab } from "../folders/FoldersTab.tsx";
import { groupsTab } from "../groups/GroupsTab.tsx";
import { membersTab } from "../members/MembersTab.tsx";
import type { SpaceParts, SpaceTab } from "./SpaceTab.ts";

const OWN_TABS: readonly SpaceTab[] = [membersTab, groupsTab, agentsTab, foldersTab];

/** Of the tab bar, and of the sections that the page's menu leads to. */
const ORDER: readonly SpaceSettingsTab[] = [
  "members",
  "groups",
  "virtual",
  "folders",
  "bridges",
  "billing",
  "embed",
  "rooms",
];

/** Null until the features above have said what they add. One whose code does not load is left out. */
export function useSpaceParts(): Required<SpaceParts> | null {
  const app = useApp();
  const [parts, setParts] = useState<Required<SpaceParts> | null>(null);
  useEffect(() => {
    let wanted = true;
    void loadSpaceParts(app).then((loaded) => wanted && setParts(loaded));
    return () => void (wanted = false);
  }, [app]);
  return parts;
}

async function loadSpaceParts(app: AppRuntime): Promise<Required<SpaceParts>> {
  const added = await Promise.all(
    app.features.map((feature) =>
      feature.spaceParts?.().catch((error: unknown) => console.warn("[spaces] a section was not loaded", error)),
    ),
  );
  const tabs = [...OWN_TABS, ...added.flatMap((parts) => parts?.tabs ?? [])];
  return {
    tabs: tabs.toSorted((one, other) => ORDER.indexOf(one.id) - ORDER.indexOf(other.id)),
    commands: added.flatMap((parts) => parts?.commands ?? []),
  };
}
