import type { Conference } from "../../records/conference.ts";

type ConferenceSnapshot = Pick<Conference, "id" | "active_session_id" | "started_at">;

/** Asked after every wait: does this snapshot still belong to the join that is under way? */
export type JoinGuard = (snapshot?: ConferenceSnapshot) => boolean;

interface Intent {
  sessionId?: string;
  startedAt?: string;
}

/** Remembers which session of a conference a join is aimed at, so that news of another one is not applied to it. */
export class ConferenceJoinIntents {
  private readonly intents = new Map<string, Intent>();

  begin(conference: ConferenceSnapshot): JoinGuard {
    const { id, active_session_id: sessionId, started_at: startedAt } = conference;
    this.intents.set(id, sessionId ? { sessionId, startedAt } : {});
    return this.capture(conference, true);
  }

  /** A joining guard follows the conference into a new session, which the join itself may have started. */
  capture(conference: ConferenceSnapshot, joining = false): JoinGuard {
    const intent = this.intents.get(conference.id);
    return (snapshot = joining ? undefined : conference) => {
      if (!intent || this.intents.get(conference.id) !== intent) return false;
      if (!snapshot) return true;
      const sessionId = snapshot.active_session_id;
      if (snapshot.id !== conference.id || (!joining && differ(intent.sessionId, sessionId))) return false;
      if (sessionId) {
        intent.startedAt = snapshot.started_at || (intent.sessionId === sessionId ? intent.startedAt : undefined);
        intent.sessionId = sessionId;
      }
      return true;
    };
  }

  /** The late end of an earlier session leaves the intent alone. */
  cancel({ id, active_session_id: sessionId, started_at: startedAt }: ConferenceSnapshot): void {
    const intent = this.intents.get(id);
    const ofAnotherSession = sessionId ? differ(intent?.sessionId, sessionId) : differ(intent?.startedAt, startedAt);
    if (!ofAnotherSession) this.intents.delete(id);
  }

  clear(): void {
    this.intents.clear();
  }
}

/** Both are known, and they are not the same. */
function differ(first: string | undefined, second: string | undefined): boolean {
  return Boolean(first && second && first !== second);
}
