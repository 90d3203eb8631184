import { spaceList } from "../../conversations/list/conversationList.ts";
import { statusLine } from "../../frame/status/statusLine.ts";
import type { Space, SpaceMember, SpaceRole, SpaceSnapshot } from "../../records/space.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { currentUserId } from "../../session/login.ts";
import { loadSpaceRoster } from "../spaceLoading.ts";
import { openSpace } from "../spaceState.ts";
import { useLazySectionLoad, type SectionLoad } from "./useLazySectionLoad.ts";

/** What every page and tab of a space is told. */
export interface SpaceFacts {
  readonly spaceId: string;
  /** From the list of spaces until the roster is there. */
  readonly space: Space;
  readonly snapshot: SpaceSnapshot | null;
  readonly members: readonly SpaceMember[];
  readonly userId: string;
  /** "member" until the roster is there. */
  readonly role: SpaceRole;
  readonly isManager: boolean;
  readonly canCreateSpaceFolder: boolean;
  readonly busy: boolean;
  /** `loaded` is true at once when another page of this space has brought the roster. */
  readonly roster: SectionLoad;
}

const NOBODY: readonly SpaceMember[] = [];

/** For the root of a page, which reads the roster when it opens. */
export function useSpaceFacts(spaceId: string): SpaceFacts {
  const userId = currentUserId(useApp());
  const snapshot = useSlice(openSpace, ({ spaceSnapshot }) =>
    spaceSnapshot?.space.id === spaceId ? spaceSnapshot : null,
  );
  const listed = useSlice(spaceList, ({ spaces }) => spaces.find(({ id }) => id === spaceId));
  const busy = useSlice(statusLine, (line) => line.busy);
  const roster = useLazySectionLoad(loadSpaceRoster, spaceId, "Не удалось открыть настройки пространства");
  const members = snapshot?.members ?? NOBODY;
  const role = snapshot?.current_user_role ?? members.find(({ user_id }) => user_id === userId)?.role;
  const isManager = role === "owner" || role === "admin";
  return {
    spaceId,
    space: listed ?? snapshot?.space ?? { id: spaceId, title: "Пространство" },
    snapshot,
    members,
    userId,
    role: isManager ? role : "member",
    isManager,
    canCreateSpaceFolder: snapshot?.capabilities?.can_create_space_folder ?? isManager,
    busy: busy || !snapshot,
    roster: { ...roster, loaded: snapshot !== null },
  };
}
