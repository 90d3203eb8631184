import { asRecord } from "../../../../shared/untrusted.ts";
import { readStoredJson, writeStored } from "../../../core/storage/webStorage.ts";

/** The highest status revision seen of each peer. Kept for good, so that no restart brings an older status back. */
export type RevisionFloors = Map<string, number>;

/** Also the name of the lock under which the windows of an origin write. */
const KEY = "velmo.peer-status-revision-floors.v1";

export function readPeerStatusRevisionFloors(accountId: string): RevisionFloors {
  const stored = Object.entries(asRecord(asRecord(readStoredJson(KEY))[accountId]));
  return new Map(stored.filter((entry): entry is [string, number] => isRevision(entry[1])));
}

/** Never lowers what another window has stored. Without locks or storage the floors stay in memory. */
export async function persistPeerStatusRevisionFloors(accountId: string, floors: RevisionFloors): Promise<void> {
  if (!accountId || !navigator.locks) return;
  const raised = [...floors].filter(([, revision]) => isRevision(revision));
  const write = () => {
    const merged = readPeerStatusRevisionFloors(accountId);
    for (const [userId, revision] of raised) merged.set(userId, Math.max(merged.get(userId) ?? 0, revision));
    writeStored(KEY, JSON.stringify({ ...asRecord(readStoredJson(KEY)), [accountId]: Object.fromEntries(merged) }));
  };
  await navigator.locks.request(KEY, write).catch(() => {});
}

function isRevision(value: unknown): value is number {
  return Number.isSafeInteger(value) && (value as number) >= 0;
}
