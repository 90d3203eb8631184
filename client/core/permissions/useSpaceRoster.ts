/*
 * Supplies the roster of a space, from the caller's snapshot if that suffices and otherwise by a
 * request, together with a key that stands for the user's rights there. Each load is stored under
 * a key of session and space, and a render with another key discards it. The roster then feeds the
 * permission identity, which outlasts a change of space but not of session.
 */
import { useCallback, useEffect, useEffectEvent, useMemo, useState } from "react";
import type { SpaceRoster } from "../../records/space.ts";
import { apiListSpaceMembers } from "../endpoints/spaces.ts";

export interface SpaceRosterOptions {
  token: string | undefined;
  sessionKey: string;
  userId: string | undefined;
  spaceId: string | undefined;
  /** What is held of the open space. It saves the request when it is this space and lists the user. */
  snapshot?: SpaceRoster | null;
}

interface RosterLoad {
  /** Empty when nothing has to be loaded. */
  key: string;
  roster?: SpaceRoster;
  error?: string;
}

const ROSTER_FAILED = "Не удалось загрузить участников пространства.";

export function useSpaceRoster({ token = "", sessionKey, userId, spaceId = "", snapshot }: SpaceRosterOptions) {
  const enabled = Boolean(token && userId && spaceId);
  // A snapshot that does not list the user is not enough, even if it is of the right space.
  const served =
    enabled && snapshot?.space.id === spaceId && snapshot.members?.some(({ user_id }) => user_id === userId);
  // The token is left out, so a renewed one neither drops a loaded roster nor repeats the request.
  const key = enabled && !served ? JSON.stringify([sessionKey, spaceId]) : "";

  const [held, setLoad] = useState<RosterLoad>({ key });
  // Compared during rendering, so a roster held for another key is not returned even once. The
  // state update makes React render again straight away, now with equal keys.
  const load = held.key === key ? held : { key };
  if (load !== held) setLoad(load);

  // An error also ends loading, so a failed request is not repeated until `retry` is called.
  const loading = key !== "" && !load.roster && !load.error;
  const read = useEffectEvent((signal: AbortSignal) => apiListSpaceMembers(token, spaceId, signal));
  useEffect(() => {
    if (!loading) return;
    const request = new AbortController();
    // An aborted request must not settle: its outcome belongs to an earlier key and would replace
    // the current load.
    const settle = (outcome: Omit<RosterLoad, "key">) => request.signal.aborted || setLoad({ key, ...outcome });
    read(request.signal).then(
      (roster) => settle({ roster }),
      () => settle({ error: ROSTER_FAILED }),
    );
    return () => request.abort();
  }, [key, loading]);

  const roster = served ? snapshot : load.roster;
  // Keeping just the key removes roster and error, which turns `loading` true and starts the
  // request again. With an empty key nothing is requested.
  const retry = useCallback(() => setLoad((now) => ({ key: now.key })), []);
  return { roster, ...usePermissionIdentity(sessionKey, roster), loading, error: load.error ?? "", retry };
}

/** While a roster is loading the last known rights of this session stay in force, so that the page keeps still. */
function usePermissionIdentity(sessionKey: string, roster: SpaceRoster | undefined) {
  const rosterKey = useMemo(() => (roster ? permissionKeyOf(roster) : ""), [roster]);
  const [known, setKnown] = useState({ sessionKey, permissionKey: "", permissionSpaceId: "" });
  let identity = known;
  // A missing roster changes nothing within a session: going from "open" to "other" keeps the
  // rights of "open" until the new roster is there. Once stored, the identity fails both
  // conditions, which ends the repeated rendering.
  if (known.sessionKey !== sessionKey || (roster && known.permissionKey !== rosterKey)) {
    identity = { sessionKey, permissionKey: rosterKey, permissionSpaceId: roster?.space.id ?? "" };
    setKnown(identity);
  }
  return { permissionKey: identity.permissionKey, permissionSpaceId: identity.permissionSpaceId };
}

function permissionKeyOf({ space, current_user_role, members = [] }: SpaceRoster): string {
  // Sorted, so that the same members in another order give the same key. A member without
  // `joined_at` becomes "anna:admin:".
  const memberships = members.map(({ user_id, role, joined_at }) => [user_id, role, joined_at].join(":"));
  return JSON.stringify([space.id, current_user_role, memberships.sort()]);
}
