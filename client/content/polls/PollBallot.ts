import { createStore, type StoreApi } from "zustand/vanilla";
import type { PollVote } from "../../core/endpoints/polls.ts";
import { ApiRequestError, hasErrorStatus, isRetryableError } from "../../core/requests/ApiRequestError.ts";
import { newClientRequestId } from "../../core/requests/clientRequestId.ts";
import { describeFailure } from "../../core/requests/networkErrors.ts";
import { MAX_TIMER_DELAY_MS } from "../../core/scheduling/abortableDelay.ts";
import type { Poll } from "../../records/poll.ts";
import { ballotOf, isBallot, takesVotes } from "./pollRules.ts";

export interface BallotState {
  /** Absent once the server has said that the user may not see it. */
  readonly poll: Poll | undefined;
  /** The user's picks, sent or not. */
  readonly selection: readonly string[];
  readonly busy: boolean;
  /** The server has confirmed what is shown, and nothing has failed since. */
  readonly ready: boolean;
  readonly error: string;
}

export interface PollOperations {
  read(): Promise<Poll>;
  vote(vote: PollVote): Promise<Poll>;
  close(): Promise<Poll>;
  /** After an own vote or closing went through. */
  onChanged(poll: Poll): void;
}

/** A vote is being taken back while other picks are still unsent. */
interface RetractionDraft {
  readonly ballotRevision: number;
  readonly optionIds: readonly string[];
  readonly additions: readonly string[];
}

const LONGEST_RETRY_MS = 30_000;

/** One card's copy of a poll, and the user's voting on it. A vote is never sent again by itself. */
export class PollBallot {
  readonly store: StoreApi<BallotState>;
  readonly #operations: PollOperations;
  #readSequence = 0;
  /** Rises when the answers of all requests under way have lost their worth. */
  #epoch = 0;
  #retries = 0;
  #retryTimer: ReturnType<typeof setTimeout> | undefined;
  #retraction: RetractionDraft | undefined;
  /** Of the operation whose failure is shown: only its answer may have been lost. */
  #wentThrough: ((poll: Poll) => boolean) | undefined;

  constructor(embedded: Poll | undefined, operations: PollOperations) {
    this.#operations = operations;
    const selection = embedded ? ballotOf(embedded) : [];
    this.store = createStore<BallotState>(() => ({ poll: embedded, selection, busy: false, ready: false, error: "" }));
  }

  async read(): Promise<void> {
    clearTimeout(this.#retryTimer);
    const sequence = ++this.#readSequence;
    try {
      const poll = await this.#operations.read();
      if (sequence === this.#readSequence) this.#apply(poll);
    } catch (error) {
      if (sequence === this.#readSequence) this.#readFailed(error);
    }
  }

  /** A read that the user has asked for: they have seen the error. */
  refresh(): Promise<void> {
    this.store.setState({ error: "" });
    return this.read();
  }

  /** Whatever is under way changes nothing any more. */
  stop(): void {
    clearTimeout(this.#retryTimer);
    this.#readSequence++;
    this.#epoch++;
  }

  async toggleOption(optionId: string): Promise<void> {
    const poll = this.#idlePoll();
    if (!poll || !takesVotes(poll) || !poll.options.some(({ id }) => id === optionId)) return;
    const { selection } = this.store.getState();
    const cast = ballotOf(poll);
    const without = (ids: readonly string[]) => ids.filter((id) => id !== optionId);
    if (cast.includes(optionId)) {
      const unsent = selection.filter((id) => !cast.includes(id));
      return this.vote(without(cast), unsent);
    }
    if (!poll.multiple_answers) return this.vote([optionId]);
    this.#retraction = undefined;
    this.store.setState({ selection: selection.includes(optionId) ? without(selection) : [...selection, optionId] });
  }

  async vote(optionIds: readonly string[], additions: readonly string[] = []): Promise<void> {
    const poll = this.#idlePoll();
    if (!poll || !takesVotes(poll)) return;
    this.#retraction = { ballotRevision: poll.ballot_revision + 1, optionIds, additions };
    const vote = {
      option_ids: optionIds,
      client_request_id: newClientRequestId(),
      expected_ballot_revision: poll.ballot_revision,
    };
    await this.#change(this.#operations.vote(vote), (later) => isBallot(later, optionIds));
  }

  async close(): Promise<void> {
    if (this.#idlePoll()) await this.#change(this.#operations.close(), (later) => Boolean(later.closed));
  }

  #idlePoll(): Poll | undefined {
    const { poll, ready, busy } = this.store.getState();
    return ready && !busy ? poll : undefined;
  }

  async #change(request: Promise<Poll>, wentThrough: (poll: Poll) => boolean): Promise<void> {
    const epoch = this.#epoch;
    this.store.setState({ busy: true, error: "" });
    try {
      const poll = await request;
      if (epoch !== this.#epoch) return;
      this.#apply(poll);
      this.#operations.onChanged(poll);
    } catch (error) {
      if (epoch !== this.#epoch) return;
      this.#wentThrough = wentThrough;
      const text = describeFailure(error, "Не удалось сохранить голос. Обновите опрос.");
      this.store.setState({ ready: false, error: text });
      void this.read();
    } finally {
      this.store.setState({ busy: false });
    }
  }

  #apply(poll: Poll): void {
    const { poll: held, selection, error } = this.store.getState();
    if (held && poll.revision < held.revision) return;
    clearTimeout(this.#retryTimer);
    this.#retries = 0;

    const draft = takesVotes(poll) ? this.#retraction : undefined;
    const isRetracted = draft?.ballotRevision === poll.ballot_revision && isBallot(poll, draft.optionIds);
    this.#retraction = draft && poll.ballot_revision < draft.ballotRevision ? draft : undefined;
    const keepsPicks = held?.ballot_revision === poll.ballot_revision && !poll.closed;
    this.store.setState({
      poll,
      selection: keepsPicks ? selection : [...new Set([...ballotOf(poll), ...(isRetracted ? draft.additions : [])])],
      ready: true,
      // The read that follows a refusal must not take its reason away before anyone has seen it.
      error: this.#wentThrough?.(poll) ? "" : error,
    });
  }

  #readFailed(error: unknown): void {
    this.store.setState({ ready: false });
    if (hasErrorStatus(error, 403, 404)) {
      this.#epoch++;
      this.#retraction = undefined;
      this.store.setState({ poll: undefined, selection: [] });
    } else if (isRetryableError(error)) {
      const askedMs = ((error instanceof ApiRequestError && error.retryAfterSeconds) || 0) * 1000;
      const delayMs = Math.max(askedMs, Math.min(LONGEST_RETRY_MS, 1000 * 2 ** this.#retries++));
      this.#retryTimer = setTimeout(() => void this.read(), Math.min(delayMs, MAX_TIMER_DELAY_MS));
    } else console.warn("[polls] a poll was not read", error);
  }
}
