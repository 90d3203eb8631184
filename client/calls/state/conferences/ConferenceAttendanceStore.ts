import { MAX_TIMER_DELAY_MS } from "../../../core/scheduling/abortableDelay.ts";
import { startPeriodicTask, type PeriodicTask } from "../../../core/scheduling/periodicTask.ts";
import type { CallEndpoint } from "../../../records/call.ts";
import type { Conference } from "../../../records/conference.ts";
import type { ConferenceAttendance } from "../../../records/conferenceSession.ts";
import {
  attendanceFallback,
  attendanceFromServer,
  attendanceSnapshot,
  joinedUserIdsFromEndpoints,
  UNKNOWN_ATTENDANCE,
  type AttendanceSnapshot,
} from "./attendanceRules.ts";

type ReadAttendance = (signal: AbortSignal) => Promise<ConferenceAttendance>;

interface Entry {
  readonly sessionId: string;
  /** By the conference's record. */
  fallback: AttendanceSnapshot;
  server?: AttendanceSnapshot;
  /** As this device's own media room sees it. */
  local?: AttendanceSnapshot;
  /** The own room is connected, and knows best. */
  healthy: boolean;
  /** Something has changed since the last reading began. */
  outdated: boolean;
  reading?: PeriodicTask;
}

const ATTENDANCE_POLL_MS = 3000;

/** Picks the surest of what is told of a session: by the own media room, by the server, or by the conference's record. */
export class ConferenceAttendanceStore {
  readonly #entries = new Map<string, Entry>();
  readonly #show: (sessionId: string, attendance: AttendanceSnapshot) => void;

  constructor(show: (sessionId: string, attendance: AttendanceSnapshot) => void) {
    this.#show = show;
  }

  seed(conference: Conference): void {
    const { active_session_id: sessionId, attendance, status } = conference;
    if (!sessionId) return;
    const entry = this.#entryOf(sessionId);
    entry.fallback = attendanceFallback(conference);
    if (status !== "ongoing") Object.assign(entry, { healthy: false, local: undefined, server: entry.fallback });
    if (!entry.server && !entry.reading && attendance?.session_id === sessionId) {
      entry.server = attendanceFromServer(attendance);
    }
    this.#select(entry);
  }

  /** The own media room reports whom it sees. */
  media(
    sessionId: string,
    healthy: boolean,
    endpoints: readonly CallEndpoint[] = [],
    identities: readonly string[] = [],
  ): void {
    const entry = this.#entryOf(sessionId);
    const hasBroken = entry.healthy && !healthy;
    entry.healthy = healthy;
    if (healthy) entry.local = attendanceSnapshot(joinedUserIdsFromEndpoints(endpoints, identities), "current");
    else entry.server = inDoubt(entry.server);
    this.#select(entry);
    if (hasBroken) entry.reading?.trigger();
  }

  /** Reads the server now and after every change; with `polls`, all the time. Returns the end of it. */
  watch(sessionId: string, read: ReadAttendance, polls: boolean): () => void {
    const entry = this.#entryOf(sessionId);
    const refresh = async (signal: AbortSignal) => {
      if (entry.healthy) return;
      entry.outdated = false;
      const answer = await read(signal).catch(() => undefined);
      if (signal.aborted || (answer && answer.session_id !== sessionId)) return;
      if (answer) entry.fallback = UNKNOWN_ATTENDANCE;
      const server = attendanceFromServer(answer);
      entry.server = server && !entry.outdated ? server : inDoubt(server ?? entry.server);
      this.#select(entry);
    };
    const reading = startPeriodicTask(refresh, polls ? ATTENDANCE_POLL_MS : MAX_TIMER_DELAY_MS, {
      minimumTriggerMs: ATTENDANCE_POLL_MS,
    });
    entry.reading = reading;
    return () => {
      reading.stop();
      if (entry.reading === reading) entry.reading = undefined;
    };
  }

  /** Somebody has come or gone. What is shown stays until the server has answered. */
  invalidate(sessionId: string): void {
    const entry = this.#entries.get(sessionId);
    if (!entry) return;
    entry.outdated = true;
    entry.server = inDoubt(entry.server);
    this.#select(entry);
    entry.reading?.trigger();
  }

  #entryOf(sessionId: string): Entry {
    const held = this.#entries.get(sessionId);
    if (held) return held;
    const entry: Entry = { sessionId, fallback: UNKNOWN_ATTENDANCE, healthy: false, outdated: false };
    this.#entries.set(sessionId, entry);
    return entry;
  }

  #select({ sessionId, healthy, local, server, fallback }: Entry): void {
    this.#show(sessionId, (healthy && local) || server || inDoubt(local) || fallback);
  }
}

function inDoubt(attendance: AttendanceSnapshot | undefined): AttendanceSnapshot | undefined {
  return attendance && { ...attendance, freshness: "updating" };
}
