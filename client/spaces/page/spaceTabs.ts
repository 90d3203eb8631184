import { agentsTab } from "../agents/AgentsTab.tsx";
import { foldersTab } from "../folders/FoldersTab.tsx";
import { groupsTab } from "../groups/GroupsTab.tsx";
import { membersTab } from "../members/MembersTab.tsx";
import type { SpaceTab } from "./SpaceTab.ts";

/** In the order of the tab bar: members, groups, agents, folders. */
export const SPACE_TABS: readonly SpaceTab[] = [membersTab, groupsTab, agentsTab, foldersTab];
