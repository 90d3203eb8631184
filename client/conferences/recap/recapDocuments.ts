import { useEffect, useRef } from "react";
import { useStore } from "zustand";
import { createStore } from "zustand/vanilla";
import { apiGetRecap } from "../../core/endpoints/attachments.ts";
import { hasErrorStatus, isRetryableError } from "../../core/requests/ApiRequestError.ts";
import { abortableDelay } from "../../core/scheduling/abortableDelay.ts";
import { keepIfSame } from "../../records/sameRecord.ts";
import type { MeetingRecap } from "../../records/recap.ts";
import { useApp } from "../../runtime/context.ts";
import { defineResource, type AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin } from "../../session/login.ts";
import { readRecap } from "./readRecap.ts";

export interface RecapReading {
  readonly doc: MeetingRecap | null;
  /** The last reading has ended, with a recap or without. */
  readonly settled: boolean;
}

const SUMMARY_POLL_MS = 5000;
const SLOW_POLL_MS = 30_000;

/** Reads the recap of one attachment for as long as somebody shows it, and again while its summary is being written. */
export class RecapDocument {
  readonly store = createStore<RecapReading>(() => ({ doc: null, settled: false }));
  readonly #app: AppRuntime;
  readonly #attachmentId: string;
  #readers = 0;
  #reading = new AbortController();

  constructor(app: AppRuntime, attachmentId: string) {
    this.#app = app;
    this.#attachmentId = attachmentId;
  }

  /** Gives the way to leave, which tells whether nobody is left. */
  join(): () => boolean {
    if (this.#readers++ === 0) this.readAnew();
    return () => {
      if (--this.#readers > 0) return false;
      this.#reading.abort();
      return true;
    };
  }

  readAnew(): void {
    this.#reading.abort();
    this.#reading = new AbortController();
    this.store.setState({ settled: false });
    void this.#keepCurrent(this.#reading.signal);
  }

  async #keepCurrent(signal: AbortSignal): Promise<void> {
    while (!signal.aborted) {
      const pauseMs = await this.#read(signal);
      if (signal.aborted) return;
      this.store.setState({ settled: true });
      if (pauseMs === 0) return;
      await abortableDelay(pauseMs, signal).catch(() => undefined);
    }
  }

  /** Gives the pause until the next reading; none when this was the last. */
  async #read(signal: AbortSignal): Promise<number> {
    const login = currentLogin(this.#app);
    if (!login) return SLOW_POLL_MS;
    try {
      const reply = await apiGetRecap(login.accessToken, this.#attachmentId, signal);
      return signal.aborted ? 0 : this.#take(readRecap(reply));
    } catch (error) {
      if (signal.aborted) return 0;
      // A refused login says nothing about the recap, which must not vanish from under its reader.
      if (isRetryableError(error) || hasErrorStatus(error, 401)) return SLOW_POLL_MS;
      return this.#take(null);
    }
  }

  #take(read: MeetingRecap | null): number {
    const doc = keepIfSame(this.store.getState().doc ?? undefined, read);
    this.store.setState({ doc });
    if (!isSummaryUnderWay(doc)) return 0;
    return doc?.summary_next_retry_at ? SLOW_POLL_MS : SUMMARY_POLL_MS;
  }
}

const recapDocuments = defineResource("recapDocuments", "account", () => new Map<string, RecapDocument>());

export function isSummaryUnderWay(doc: MeetingRecap | null): boolean {
  return doc?.summary_status === "queued" || doc?.summary_status === "processing";
}

/** All who show the same recap share one reading. Another `sourceRevision` reads it anew; without an id nothing is read. */
export function useRecapDocument(attachmentId: string, sourceRevision = ""): RecapReading & { readAnew(): void } {
  const app = useApp();
  const held = recapDocument(app, attachmentId);
  const readRevision = useRef(sourceRevision);

  useEffect(() => {
    if (!attachmentId) return;
    const documents = app.resource(recapDocuments);
    // A card that replaces another one in the same drawing was given the document that the other has just dropped.
    if (!documents.has(attachmentId)) documents.set(attachmentId, held);
    const leave = held.join();
    return () => {
      if (leave() && documents.get(attachmentId) === held) documents.delete(attachmentId);
    };
  }, [app, held, attachmentId]);
  useEffect(() => {
    if (readRevision.current === sourceRevision) return;
    readRevision.current = sourceRevision;
    held.readAnew();
  }, [held, sourceRevision]);

  return { ...useStore(held.store), readAnew: () => held.readAnew() };
}

function recapDocument(app: AppRuntime, attachmentId: string): RecapDocument {
  const documents = app.resource(recapDocuments);
  const held = documents.get(attachmentId) ?? new RecapDocument(app, attachmentId);
  documents.set(attachmentId, held);
  return held;
}
