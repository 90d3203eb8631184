import { createStore } from "zustand/vanilla";
import {
  apiGetImageEditCapabilities,
  apiGetImageEditJob,
  apiGetImageEditResult,
  apiRequestImageEdit,
  apiRequestImageGeneration,
} from "../../../core/endpoints/imageEdits.ts";
import { newMediaId, type PendingImageEdit } from "../../../core/media/fileEditMeta.ts";
import { describeFailure } from "../../../core/requests/networkErrors.ts";
import type { ImageEditCapabilities } from "../../../records/imageEdit.ts";
import type { Login } from "../../../session/login.ts";
import {
  imageEditOperationKey,
  type JobPlace,
  readImageEditOperation,
  writeImageEditOperation,
} from "./imageEditOperations.ts";
import {
  imageEditErrorText,
  type ImageEditOperation,
  isCertainRefusal,
  isImageEditPending,
  isUnsettled,
  lostJob,
  withJob,
} from "./imageJobRules.ts";

export interface ImageJobState {
  readonly capabilities?: ImageEditCapabilities;
  /** Never newer than what is stored. */
  readonly operation?: ImageEditOperation;
  readonly loading: boolean;
  /** A start, an apply or a discard is under way. */
  readonly acting: boolean;
  readonly error: string;
}

export interface ImageJobHost {
  /** Asked anew for every request: a job outlasts an access token. */
  login(): Login | null;
  /** A photo carries a copy of its job's record, which finds the job again should the store have lost it. */
  readonly photo?: {
    pending(): PendingImageEdit | undefined;
    setPending(pending: PendingImageEdit | undefined): Promise<void>;
  };
}

interface JobOrder {
  prompt: string;
  billingSpaceId: string;
  sourceRevision: string;
  /** What is edited, or for a new picture what stays on view meanwhile. False calls the start off. */
  before(): Promise<File | undefined | false>;
  coverOf?: string;
}

const POLL_MS = 2000;
const RETRY_MS = 10_000;

/**
 * The paid job of one photo or one cover. Every step is stored before it is shown, and the request that starts a job
 * is sent once: when its answer is lost, the job is looked for by the request's id.
 */
export class ImageJob {
  readonly view = createStore<ImageJobState>(() => ({ loading: true, acting: false, error: "" }));
  readonly #place: JobPlace;
  readonly #key: string;
  readonly #host: ImageJobHost;
  #watching: AbortController | undefined;
  #polling: AbortController | undefined;

  constructor(place: JobPlace, host: ImageJobHost) {
    this.#place = place;
    this.#key = imageEditOperationKey(place);
    this.#host = host;
  }

  /** Reads what is stored and follows it, until the returned function is called. */
  watch(): () => void {
    const watching = (this.#watching = new AbortController());
    void this.#load(watching.signal);
    return () => {
      watching.abort();
      this.#polling?.abort();
    };
  }

  /** Asks the server at once, and goes on asking while the job runs. */
  refresh(): void {
    this.#polling?.abort();
    const { operation, acting } = this.view.getState();
    if (!operation || !isUnsettled(operation) || acting || !this.#isWatching()) return;
    this.#polling = new AbortController();
    void this.#poll(operation, this.#polling.signal);
  }

  async start({ before: prepare, coverOf, ...order }: JobOrder): Promise<void> {
    const previous = this.view.getState().operation;
    if (isUnsettled(previous)) return;
    await this.#act(imageEditErrorText(), async () => {
      const before = await prepare();
      if (before === false || !this.#isWatching()) return;
      const requestId = newMediaId();
      const pending = { version: 1, requestId, ...this.#place, ...order, prompt: order.prompt.trim() } as const;
      const started = { pending, before, coverOf, startedAt: Date.now() };
      const held = await this.#write(started, (stored) => !stored || stored === previous?.pending.requestId);
      this.view.setState({ operation: held });
      // Another window has ordered a picture meanwhile: that one is followed, and no second one paid for.
      if (held !== started) return this.#host.photo?.setPending(held?.pending);
      await this.#request(started, previous);
    });
  }

  /** Ends the operation once `handOver` has taken what it needs. Tells whether it has ended. */
  finish(handOver: () => Promise<void>): Promise<boolean> {
    const requestId = this.view.getState().operation?.pending.requestId;
    return this.#act(imageEditErrorText("storage"), async () => {
      await handOver();
      await this.#write(undefined, (stored) => stored === requestId);
      this.view.setState({ operation: undefined });
    });
  }

  /** Remembers whose cover it is. */
  async giveTo(coverOf: string | undefined): Promise<void> {
    const { operation } = this.view.getState();
    if (!operation) return;
    const noted = { ...operation, coverOf };
    this.view.setState({ operation: noted });
    await this.#write(noted, (stored) => stored === operation.pending.requestId).catch((failure: unknown) =>
      console.warn("[composer] a cover's choice was not stored", failure),
    );
  }

  async #load(signal: AbortSignal): Promise<void> {
    const { conversationId, messageId } = this.#place;
    const token = this.#host.login()?.accessToken;
    const [capabilities, stored] = await Promise.allSettled([
      token ? apiGetImageEditCapabilities(token, conversationId, messageId) : undefined,
      readImageEditOperation(this.#key),
    ]);
    if (signal.aborted) return;
    const pending = this.#host.photo?.pending();
    this.view.setState({
      loading: false,
      capabilities: capabilities.status === "fulfilled" ? capabilities.value : undefined,
      operation: (stored.status === "fulfilled" && stored.value) || (pending && { pending }),
      error: stored.status === "fulfilled" ? "" : imageEditErrorText("storage"),
    });
    this.refresh();
  }

  async #request(started: ImageEditOperation, previous: ImageEditOperation | undefined): Promise<void> {
    const { pending, before } = started;
    const { photo } = this.#host;
    // A record that a sign-out has cleared meanwhile stays cleared.
    const isOurs = (stored?: string) => stored === pending.requestId;
    let isSent = false;
    try {
      await photo?.setPending(pending);
      const token = this.#host.login()?.accessToken;
      if (!token) throw new Error("Требуется вход в аккаунт.");
      isSent = true;
      const job = await (photo && before
        ? apiRequestImageEdit(token, pending, before)
        : apiRequestImageGeneration(token, pending));
      const accepted = withJob(started, job);
      await this.#write(accepted, isOurs);
      this.view.setState({ operation: accepted });
    } catch (failure) {
      if (isSent && !isCertainRefusal(failure)) throw failure;
      await this.#write(previous, isOurs);
      this.view.setState({ operation: previous });
      await photo?.setPending(previous?.pending);
      throw failure;
    }
  }

  async #poll(known: ImageEditOperation, signal: AbortSignal): Promise<void> {
    const login = this.#host.login();
    if (!login) return;
    const { accessToken } = login;
    const { conversationId, requestId } = known.pending;
    const isLate = () => signal.aborted || !login.isCurrent();
    const keep = async (operation: ImageEditOperation) => {
      if (isLate()) return;
      const held = await this.#write(operation, (stored) => !isLate() && (!stored || stored === requestId));
      if (isLate()) return;
      this.view.setState({ operation: held });
      await this.#host.photo?.setPending(held?.pending);
    };

    let wait = POLL_MS;
    try {
      const job = await apiGetImageEditJob(accessToken, known.pending).catch(
        (failure: unknown) => lostJob(known, failure, Date.now()) ?? Promise.reject(failure),
      );
      const seen = withJob(known, job);
      // The record holds a whole photo, which is not worth writing anew every other second.
      if (JSON.stringify(job) !== JSON.stringify(known.pending.job)) await keep(seen);
      if (job.status === "completed" && !isLate()) {
        await keep({ ...seen, result: await apiGetImageEditResult(accessToken, conversationId, job.id) });
      }
      if (isLate()) return;
      this.view.setState({ error: "" });
      const isReplaced = this.view.getState().operation?.pending.requestId !== requestId;
      if (!isImageEditPending(job) && !isReplaced) return;
    } catch (failure) {
      if (isLate()) return;
      const fallback = this.#host.photo ? "Не удалось проверить результат" : "Не удалось проверить изображение";
      this.view.setState({ error: describeFailure(failure, fallback) });
      wait = RETRY_MS;
    }
    const timer = setTimeout(() => this.refresh(), wait);
    signal.addEventListener("abort", () => clearTimeout(timer));
  }

  /** One at a time, and no polling beside it. */
  async #act(fallback: string, work: () => Promise<void>): Promise<boolean> {
    const { acting, loading } = this.view.getState();
    if (acting || loading) return false;
    this.#polling?.abort();
    this.view.setState({ acting: true, error: "" });
    try {
      await work();
      return true;
    } catch (failure) {
      this.view.setState({ error: describeFailure(failure, fallback) });
      return false;
    } finally {
      this.view.setState({ acting: false });
      this.refresh();
    }
  }

  async #write(operation: ImageEditOperation | undefined, mayReplace: (storedRequestId?: string) => boolean) {
    try {
      return await writeImageEditOperation(this.#key, operation, mayReplace);
    } catch (cause) {
      throw new Error(imageEditErrorText("storage"), { cause });
    }
  }

  #isWatching(): boolean {
    return this.#watching?.signal.aborted === false;
  }
}
