import type { ComponentType } from "react";
import type { GroupFacts } from "./GroupFacts.ts";
import { MembersTab } from "./MembersTab.tsx";
import { filesTab, linksTab, mediaTab } from "./sharedTabs.tsx";
import { PollsCount, PollsTab } from "./PollsTab.tsx";

export interface GroupTab {
  readonly id: string;
  readonly label: string;
  /** Drawn above the label. A view, so that it may load its number itself. */
  readonly Count: ComponentType<{ group: GroupFacts }>;
  readonly Panel: ComponentType<{ group: GroupFacts }>;
}

/** The tabs of a group's or channel's page, in their order. The page opens on the first. */
export const GROUP_TABS: readonly [GroupTab, ...GroupTab[]] = [
  { id: "members", label: "Участники", Count: ({ group }) => group.memberCount, Panel: MembersTab },
  mediaTab,
  filesTab,
  { id: "polls", label: "Опросы", Count: PollsCount, Panel: PollsTab },
  linksTab,
];
