/*
 * Holds validated batches in memory and in a store until the server has taken or refused them. A
 * batch enters through enqueue, is written down, and is then sent by flush, which removes each
 * entry once it is dealt with. The account is asked for again after waits, because the user may
 * sign out or change meanwhile. All methods share one list, wait for the first load before
 * touching it, and write it through one chain.
 */
import type { DiagnosticsAccount, DiagnosticsOutbox } from "../../../../core/calls/diagnosticsBinding.ts";
import { ApiRequestError, hasErrorStatus } from "../../../../core/requests/ApiRequestError.ts";
import type { DiagnosticsBatch } from "../diagnosticsRecords.ts";
import { reshapeBatchForPolicy } from "../shapingRules.ts";
import { validateDiagnosticsBatch } from "../validateDiagnosticsBatch.ts";
import { type OutboxEntry, parseStoredOutbox, pruneOutbox } from "./outboxRules.ts";

/** Keeps the whole list, as JSON text. */
export interface OutboxStore {
  getItem(): Promise<string>;
  setItem(text: string): Promise<void>;
}

/**
 * With 25 batches waiting and no new ones, a flush sends 10, the retry timer another 10, and the
 * next one the last 5.
 */
const BATCHES_PER_FLUSH = 10;
const RETRY_MS = 30_000;
const REPLAY_AFTER_MS = 120_000;

/** Keeps batches through lost networks and restarts, and sends them for the account that recorded them only. */
export function createDiagnosticsOutbox(
  store: OutboxStore,
  findAccount: () => Promise<DiagnosticsAccount | undefined>,
  now = () => Date.now(),
): DiagnosticsOutbox {
  let entries: OutboxEntry[] = [];
  let lastWrite: Promise<unknown> = Promise.resolve();
  let flushing: Promise<void> | undefined;
  let retryTimer: ReturnType<typeof setTimeout> | undefined;

  // Does not reject: if the read fails, the list stays empty and the outbox works on from there.
  const loaded = store
    .getItem()
    .then((text) => void (entries = pruneOutbox(parseStoredOutbox(text), now())))
    .catch((error: unknown) => console.debug("[call] stored diagnostics not read", error));

  function write(): Promise<void> {
    entries = pruneOutbox(entries, now());
    // The text is fixed now, not when its turn comes, so writes land in the order of the states
    // they describe.
    const text = JSON.stringify(entries);
    const written = lastWrite.then(() => store.setItem(text));
    // Settles even when the write fails, so one failure does not block later writes; the caller
    // still gets it through the returned promise.
    lastWrite = Promise.allSettled([written]);
    return written;
  }

  // Resolves when the batch is stored or has been sent directly, and also when it is dropped as
  // invalid or as belonging to another account. It rejects when both ways fail, which tells the
  // recorder to keep its events.
  async function enqueue(given: object, owner: string): Promise<void> {
    const batch = validateDiagnosticsBatch(given);
    if (!batch) return;
    // The load replaces the whole list, so an entry added before it ended would be lost.
    await loaded;
    const account = await findAccount();
    if (account?.owner !== owner || !(await account.current())) return;
    // What another account has left is dropped as soon as this one adds something.
    entries = entries.filter((held) => held.owner === owner);
    const entry = { owner, at: now(), batch: withoutQueuedEvents(batch), replayed: false };
    if (entry.batch.events.length > 0) entries.push(entry);
    try {
      await write();
    } catch {
      // With nowhere to keep it, it goes now, and trying again is the caller's affair.
      entries = entries.filter((held) => held !== entry);
      // Uses the full batch, not the one without queued events, and a policy that wants none of it
      // counts as done.
      const shaped = reshapeBatchForPolicy(batch, await account.capabilities(), false);
      if (shaped && (await account.current())) await account.send(shaped);
      return;
    }
    // Not awaited: the batch is stored, so the caller need not wait for the network.
    void flush();
  }

  // A caller that tries again may hand over events already held. With 1 to 3 queued, a batch of 2
  // to 5 adds just 4 and 5.
  function withoutQueuedEvents(batch: DiagnosticsBatch): DiagnosticsBatch {
    const isSameSession = ({ batch: held }: OutboxEntry) =>
      held.call_id === batch.call_id && held.diagnostic_session_id === batch.diagnostic_session_id;
    const queued = new Set(
      entries.filter(isSameSession).flatMap((held) => held.batch.events.map(({ sequence }) => sequence)),
    );
    return { ...batch, events: batch.events.filter(({ sequence }) => !queued.has(sequence)) };
  }

  function flush(): Promise<void> {
    // Calls during a run share its promise, so no entry is sent twice in parallel. Errors end
    // here, and whatever is left gets a single retry timer.
    return (flushing ??= sendQueued()
      .catch((error: unknown) => console.debug("[call] diagnostics wait for the next try", error))
      .finally(() => {
        flushing = undefined;
        if (entries.length === 0) return;
        retryTimer ??= setTimeout(() => {
          retryTimer = undefined;
          void flush();
        }, RETRY_MS);
      }));
  }

  async function sendQueued(): Promise<void> {
    await loaded;
    const account = await findAccount();
    // Without a current account nothing is sent, but the pruned list is kept for a later try.
    if (!account || !(await account.current())) return write();
    entries = pruneOutbox(entries, now()).filter(({ owner }) => owner === account.owner);
    if (entries.length === 0) return write();
    const policy = await account.capabilities();
    // The list is read anew each time, so that a call's last batch, queued during a send, need not wait for a retry.
    for (let sent = 0; sent < BATCHES_PER_FLUSH && (await account.current()); sent++) {
      entries = pruneOutbox(entries, now());
      const [entry] = entries;
      if (!entry) return;
      // A batch that has waited 120,000 ms or more goes out as replayed, which the policy may not
      // accept.
      const shaped = reshapeBatchForPolicy(entry.batch, policy, entry.replayed || now() - entry.at >= REPLAY_AFTER_MS);
      try {
        if (shaped) await account.send(shaped);
      } catch (error) {
        // A final refusal falls through to the removal below. Other errors end the run and leave
        // the entry first in the list.
        if (!isRefusedForGood(error)) throw error;
      }
      // Compared by identity, as the list may have been replaced while the send was under way.
      entries = entries.filter((held) => held !== entry);
      await write();
    }
  }

  async function clear(): Promise<void> {
    // Otherwise a load that is under way would bring everything back.
    await loaded;
    entries = [];
    await write().catch((error: unknown) => console.warn("[call] stored diagnostics not cleared", error));
  }

  return { enqueue, flush, clear };
}

function isRefusedForGood(error: unknown): boolean {
  const isRefused = error instanceof ApiRequestError && error.status >= 400 && error.status < 500;
  // These four can pass with time or a new sign-in. So 400 or 403 drops the batch, while 401, 429,
  // 503 or a lost network keep it.
  return isRefused && !hasErrorStatus(error, 401, 408, 425, 429);
}
