import { type ComposerDraft, type DraftContent, draftsEqual } from "./composerDraft.ts";
import type { DraftRepository } from "./IndexedDbDraftRepository.ts";

const WRITE_DELAY_MS = 250;
const STORAGE_ERROR = "Не удалось сохранить черновик на устройстве";

/** One user's drafts: in memory at once, on the device a moment after the last change. */
export class ConversationDraftStore {
  readonly #userId: string;
  readonly #repository: DraftRepository;
  readonly #onStorageError: (text: string) => void;

  /** Null stands for a draft that was removed here, which no load may bring back. */
  readonly #drafts = new Map<string, ComposerDraft | null>();
  readonly #unwritten = new Set<string>();
  readonly #timers = new Map<string, ReturnType<typeof setTimeout>>();
  readonly #listeners = new Map<string, Set<() => void>>();
  /** Raised when the drafts are given up, so that a load or a failed write of before does not revive them. */
  #generation = 0;

  constructor(userId: string, repository: DraftRepository, onStorageError: (text: string) => void) {
    this.#userId = userId;
    this.#repository = repository;
    this.#onStorageError = onStorageError;
  }

  getConversation(conversationId: string): ComposerDraft | null {
    return this.#drafts.get(conversationId) ?? null;
  }

  /** Listeners hear of typing when it pauses, and of a removal at once. */
  subscribeConversation(conversationId: string, listener: () => void): () => void {
    const listeners = this.#listeners.get(conversationId) ?? new Set();
    this.#listeners.set(conversationId, listeners.add(listener));
    return () => listeners.delete(listener);
  }

  /** Joins the stored drafts under those written meanwhile. */
  async load(): Promise<void> {
    const generation = this.#generation;
    try {
      const stored = await this.#repository.loadUserDrafts(this.#userId);
      if (generation !== this.#generation) return;
      for (const [conversationId, draft] of stored) {
        if (this.#drafts.has(conversationId)) continue;
        this.#drafts.set(conversationId, draft);
        this.#tell(conversationId);
      }
      if (this.#unwritten.size === 0) this.#onStorageError("");
    } catch (error) {
      if (generation === this.#generation) this.#fail(error);
    }
  }

  update(conversationId: string, content: DraftContent | null): void {
    const held = this.getConversation(conversationId);
    if (draftsEqual(held, content)) return;
    const revision = (held?.revision ?? 0) + 1;
    this.#drafts.set(conversationId, content && { ...content, revision, updatedAt: new Date().toISOString() });
    this.#unwritten.add(conversationId);
    clearTimeout(this.#timers.get(conversationId));
    this.#timers.set(
      conversationId,
      setTimeout(() => void this.flush(conversationId), WRITE_DELAY_MS),
    );
    if (!content) this.#tell(conversationId);
  }

  /** Never rejects: a failed write is reported, and made again by the next flush. */
  async flush(conversationId: string): Promise<void> {
    clearTimeout(this.#timers.get(conversationId));
    this.#timers.delete(conversationId);
    if (!this.#unwritten.delete(conversationId)) return;
    this.#tell(conversationId);

    const generation = this.#generation;
    const draft = this.getConversation(conversationId);
    try {
      if (draft) await this.#repository.putDraft(this.#userId, conversationId, draft);
      else await this.#repository.deleteDraft(this.#userId, conversationId);
      if (generation === this.#generation && this.#unwritten.size === 0) this.#onStorageError("");
    } catch (error) {
      if (generation !== this.#generation) return;
      this.#unwritten.add(conversationId);
      this.#fail(error);
    }
  }

  async flushAll(): Promise<void> {
    await Promise.all(Array.from(this.#unwritten, (conversationId) => this.flush(conversationId)));
  }

  async retry(): Promise<void> {
    await this.load();
    await this.flushAll();
  }

  /** Forgets what is held and what was still to be written; writes under way finish. */
  stop(): void {
    this.#generation += 1;
    for (const timer of this.#timers.values()) clearTimeout(timer);
    const known = [...this.#drafts.keys()];
    this.#timers.clear();
    this.#unwritten.clear();
    this.#drafts.clear();
    for (const conversationId of known) this.#tell(conversationId);
  }

  #tell(conversationId: string): void {
    for (const listener of this.#listeners.get(conversationId) ?? []) listener();
  }

  #fail(error: unknown): void {
    console.warn("[drafts] storage failed", error);
    this.#onStorageError(STORAGE_ERROR);
  }
}
