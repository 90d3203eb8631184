import { readStored, writeStored } from "../../core/storage/webStorage.ts";

// A conference link that was opened before signing in; stored, so that it outlives a restart on the way.

const PENDING_CONFERENCE_KEY = "velmo.pending.conference";

export function readPendingConference(): string {
  return readStored(PENDING_CONFERENCE_KEY)?.trim() ?? "";
}

export function setPendingConference(linkToken: string): void {
  writeStored(PENDING_CONFERENCE_KEY, linkToken.trim() || null);
}

export function clearPendingConference(): void {
  setPendingConference("");
}
