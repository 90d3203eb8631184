/*
 * Binds a group loader to the login and rights of the current session, and hands the details of
 * one target group to the caller. Layout effects first make the loader and then set its scope. A
 * later effect asks it for the target, so a load always meets a configured loader. The returned
 * callback drops loads under way and, if the target is affected, bumps a counter that makes the
 * effect ask again.
 */
import { useCallback, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from "react";
import type { AuthSession } from "../../records/session.ts";
import type { SpaceGroupEntry } from "../../records/space.ts";
import { apiGetGroup } from "../endpoints/groups.ts";
import { apiGetSpaceGroup } from "../endpoints/spaces.ts";
import { sessionOwnerKey } from "../tokens/accessToken.ts";
import { GroupPermissionLoader, type GroupRoads, type GroupTarget, isTargetIn } from "./GroupPermissionLoader.ts";

export interface GroupPermissionOptions {
  session: Pick<AuthSession, "accessToken" | "user"> | null;
  /** Changes whenever the user's rights may have. */
  permissionKey: string;
  target: GroupTarget | null | undefined;
  apply(details: SpaceGroupEntry): void;
  /** Drops all details that were applied: they were read with other rights. */
  discard(): void;
}

/** Keeps the target's details loaded. The returned function says that a group, or all of a space, has changed. */
export function useGroupPermissions({ session, permissionKey, target, apply, discard }: GroupPermissionOptions) {
  const token = session?.accessToken ?? "";
  // Kept apart from the token: a new login replaces the loader, while a renewed token under the
  // same login leaves loads and applied details alone.
  const login = session ? sessionOwnerKey(session, "groupPermissions") : "";
  const { spaceId, conversationId, role, joined = false } = target ?? {};
  // The value itself is never read; a change to it only reruns the loading effect.
  const [reloads, setReloads] = useState(0);
  const loader = useRef<GroupPermissionLoader>(null);
  const currentToken = useEffectEvent(() => token);
  const applyDetails = useEffectEvent(apply);
  const discardDetails = useEffectEvent(discard);

  // Has to stay above the effect that configures the loader, since effects of one kind run in the
  // order they are declared. The token is looked up at each request, so a loader that outlives a
  // token sends the current one.
  useLayoutEffect(() => {
    const made = new GroupPermissionLoader(serverRoads(() => currentToken()));
    loader.current = made;
    return () => made.reset();
  }, [login]);

  // Before painting, so that nothing read with the old rights is seen under the new ones.
  useLayoutEffect(() => {
    // Without a login the scope is empty, and the loader then answers every load with nothing.
    loader.current?.configure(login && permissionKey);
    discardDetails();
  }, [login, permissionKey]);

  useEffect(() => {
    if (!spaceId || !conversationId) return;
    // The loader does not stop a load when the target changes, so this flag keeps a late answer
    // from being applied to another target.
    let wanted = true;
    void loader.current?.load({ spaceId, conversationId, role, joined }).then((details) => {
      if (wanted && details) applyDetails(details);
    });
    return () => {
      wanted = false;
    };
  }, [login, permissionKey, spaceId, conversationId, role, joined, reloads]);

  return useCallback(
    (changedSpaceId: string, changedGroupId?: string) => {
      // Invalidate first, or the repeated load would join the one under way and get the outdated
      // answer. With target "g" in "s", the calls ("s") and ("s", "g") reload it, but ("s", "h")
      // does not.
      loader.current?.invalidate(changedSpaceId, changedGroupId);
      if (isTargetIn({ spaceId, conversationId }, changedSpaceId, changedGroupId)) setReloads((count) => count + 1);
    },
    [spaceId, conversationId],
  );
}

function serverRoads(token: () => string): GroupRoads {
  return {
    manager: ({ spaceId, conversationId }, signal) => apiGetSpaceGroup(token(), spaceId, conversationId, signal),
    async member({ conversationId }, signal) {
      const details = await apiGetGroup(token(), conversationId, signal);
      // The count on this road is derived from the member list, and is 0 when the answer has none.
      return { ...details, member_count: details.members?.length ?? 0 };
    },
  };
}
