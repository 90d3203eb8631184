import { useEffect, useState } from "react";
import type { SpaceSettingsTab } from "../../records/space.ts";
import { useApp } from "../../runtime/context.ts";
import { currentLogin } from "../../session/login.ts";
import type { SpaceTab } from "./SpaceTab.ts";
import type { SpaceFacts } from "./useSpaceFacts.ts";

const NOTHING: readonly SpaceTab[] = [];

/** The tabs that this user gets here. One that the server has to know of comes with its answer. */
export function useOfferedTabs(tabs: readonly SpaceTab[] = NOTHING, facts: SpaceFacts): readonly SpaceTab[] {
  const app = useApp();
  const { spaceId } = facts;
  const [available, setAvailable] = useState<readonly SpaceSettingsTab[]>([]);
  const offered = tabs.filter((tab) => tab.isOffered?.(facts) ?? true);
  const askedIds = offered.flatMap(({ id, isAvailable }) => (isAvailable ? id : [])).join();

  useEffect(() => {
    const login = currentLogin(app);
    let wanted = login !== null;
    for (const { id, isAvailable } of tabs) {
      if (!login || !askedIds.split(",").includes(id)) continue;
      void isAvailable?.(login.accessToken, spaceId).then(
        (isThere) => wanted && isThere && setAvailable((known) => [...known, id]),
        // Then there is no telling, and the menu does without it.
        () => undefined,
      );
    }
    return () => {
      wanted = false;
      setAvailable([]);
    };
  }, [app, tabs, spaceId, askedIds]);

  return offered.filter(({ id, isAvailable }) => !isAvailable || available.includes(id));
}
