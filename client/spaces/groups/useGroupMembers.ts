import { useCallback } from "react";
import { apiGetGroup } from "../../core/endpoints/groups.ts";
import { apiGetSpaceGroup } from "../../core/endpoints/spaces.ts";
import type { SpaceGroupEntry } from "../../records/space.ts";
import { useServerData } from "../../session/useServerData.ts";
import type { SpaceFacts } from "../page/useSpaceFacts.ts";

/** All members of a group, read again whenever its entry changes. Those read before stay meanwhile. */
export function useGroupMembers({ spaceId, isManager }: SpaceFacts, entry: SpaceGroupEntry | undefined) {
  const read = useCallback(
    async (token: string, signal: AbortSignal) => {
      if (!entry) return undefined;
      const { id } = entry.conversation;
      const request = isManager ? apiGetSpaceGroup(token, spaceId, id, signal) : apiGetGroup(token, id, signal);
      return (await request).members ?? [];
    },
    [spaceId, isManager, entry],
  );
  const { data: members, error, retry } = useServerData(read, "Не удалось загрузить участников группы");
  return { members, error, retry };
}
