import { apiGetSpace, apiListSpaceGroups, apiListSpaceMembers } from "../core/endpoints/spaces.ts";
import { apiGetSpaceTelephony } from "../core/endpoints/telephony.ts";
import type { SpaceSnapshot } from "../records/space.ts";
import type { AppRuntime } from "../runtime/runtime.ts";
import { currentLogin } from "../session/login.ts";
import { applySpaceSnapshot, spaceFetches, withSpaceSnapshotCapture } from "./spaceSnapshot.ts";
import { storeSpaceTelephony } from "./spaceState.ts";

/** Rejects, for the page to say why. An aborted load changes nothing. */
export type SpaceLoader = (app: AppRuntime, spaceId: string, signal: AbortSignal) => Promise<void>;

export const loadWholeSpace = loaderOf(apiGetSpace);

export const loadSpaceRoster = loaderOf(apiListSpaceMembers);

export const loadSpaceGroupsSection = loaderOf(async (token, spaceId, signal) => {
  const { space, groups = [], channels = [] } = await apiListSpaceGroups(token, spaceId, signal);
  return { space, groups, channels };
});

/** Kept with the space whose pages are open. */
export const loadSpaceTelephonySection: SpaceLoader = async (app, spaceId, signal) => {
  const login = currentLogin(app);
  if (!login) return;
  const { changes } = app.resource(spaceFetches);
  const { telephony = {} } = await apiGetSpaceTelephony(login.accessToken, spaceId, signal);
  if (signal.aborted || !login.isCurrent()) return;
  if (changes !== app.resource(spaceFetches).changes) return loadSpaceTelephonySection(app, spaceId, signal);
  storeSpaceTelephony(app, spaceId, telephony);
};

function loaderOf(read: (token: string, spaceId: string, signal: AbortSignal) => Promise<SpaceSnapshot>): SpaceLoader {
  return async function load(app, spaceId, signal): Promise<void> {
    const login = currentLogin(app);
    if (!login) return;
    const { changes } = app.resource(spaceFetches);
    const answer = await withSpaceSnapshotCapture(app, () => read(login.accessToken, spaceId, signal));
    if (signal.aborted || !login.isCurrent()) return;
    if (changes === app.resource(spaceFetches).changes) applySpaceSnapshot(app, answer);
    else await load(app, spaceId, signal);
  };
}
