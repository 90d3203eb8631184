import { newClientRequestId } from "../../core/requests/clientRequestId.ts";
import { createPause, type Pause } from "../../runtime/pause.ts";
import {
  type ComposerDraft,
  type ComposerMode,
  conversationOfDraft,
  DRAFT_MODES,
  type DraftContent,
  draftId,
  draftsEqual,
  isUntouchedEdit,
  NO_FILES,
} from "./composerDraft.ts";
import { type DraftRepository, placeOfFiles } from "./IndexedDbDraftRepository.ts";

const WRITE_DELAY_MS = 250;
const STORAGE_ERROR = "Не удалось сохранить черновик на устройстве";
const STORAGE_WARNING = "Некоторые вложения черновика не удалось восстановить";

export type StoredDrafts = Pick<DraftRepository, "loadUserDrafts" | "putDraft" | "deleteDraft">;

interface StorageReports {
  /** With the empty text once all is well again. */
  onStorageError(text: string): void;
  onStorageWarning(text: string): void;
  onDraftRead?(id: string): void;
  /** Once it is off the device. */
  onDraftRemoved?(id: string): void;
}

/** One user's drafts by `draftId`: in memory at once, on the device a moment after the last change. */
export class ConversationDraftStore {
  readonly #userId: string;
  readonly #repository: StoredDrafts;
  readonly #reports: StorageReports;

  readonly #drafts = new Map<string, ComposerDraft | null>();
  /** The versions of each draft that this tab has read or written. It replaces no other: they are another tab's. */
  readonly #versions = new Map<string, Set<string>>();
  readonly #tab = newClientRequestId();
  /** Where each list of files lies. It never changes, so tabs that share a draft's files take none from each other. */
  readonly #places = new WeakMap<readonly File[], string>();
  readonly #openedAt = new Date().toISOString();
  readonly #unwritten = new Set<string>();
  /** The last of each draft. */
  readonly #writes = new Map<string, Promise<void>>();
  readonly #pauses = new Map<string, Pause>();
  readonly #listeners = new Map<string, Set<() => void>>();
  /** Raised when the drafts are given up, so that a load or a failed write of before does not revive them. */
  #generation = 0;
  /** The last reading of the device. */
  loaded?: Promise<void>;

  constructor(userId: string, repository: StoredDrafts, reports: StorageReports) {
    this.#userId = userId;
    this.#repository = repository;
    this.#reports = reports;
  }

  getConversation(id: string): ComposerDraft | null {
    return this.#drafts.get(id) ?? null;
  }

  /** The one that the chat's composer opens with, unless its forward is behind. */
  shownDraft(conversationId: string, modes: readonly ComposerMode[] = DRAFT_MODES): ComposerDraft | null {
    return modes.map((mode) => this.#drafts.get(draftId(conversationId, mode))).findLast(Boolean) ?? null;
  }

  get conversationIds(): string[] {
    return [...this.#drafts.keys()].map(conversationOfDraft);
  }

  idsOf(conversationId: string): string[] {
    return [...this.#drafts.keys()].filter((id) => conversationOfDraft(id) === conversationId);
  }

  draftsUnder(idPrefix: string): ComposerDraft[] {
    return [...this.#drafts].flatMap(([id, draft]) => (draft && id.startsWith(idPrefix) ? draft : []));
  }

  /** Listeners hear of typing when it pauses, and of a removal at once. */
  subscribeConversation(conversationId: string, listener: () => void): () => void {
    const listeners = this.#listeners.get(conversationId) ?? new Set();
    this.#listeners.set(conversationId, listeners.add(listener));
    return () => listeners.delete(listener);
  }

  /** Joins the stored drafts that this tab has not seen with those written meanwhile. */
  load(onlyId?: string): Promise<void> {
    return (this.loaded = this.#load(onlyId));
  }

  async #load(onlyId?: string): Promise<void> {
    const generation = this.#generation;
    // This tab may replace or remove some of them before the answer is there.
    const known = structuredClone(this.#versions);
    try {
      const stored = await this.#repository.loadUserDrafts(this.#userId);
      if (generation !== this.#generation) return;
      for (const { id, version, draft, lostAttachments } of stored) {
        if (known.get(id)?.has(version) || this.#seen(id).has(version) || (onlyId ?? id) !== id) continue;
        const joining = this.getConversation(id) && (await import("./joinDrafts.ts"));
        if (generation !== this.#generation) return;
        this.#places.set(draft.attachments, placeOfFiles(version));
        if (joining) joining.joinVersion(this, id, draft);
        else this.#drafts.set(id, draft);
        this.#seen(id).add(version);
        this.#tell(id);
        this.#reports.onDraftRead?.(id);
        if (lostAttachments && !joining) this.#reports.onStorageWarning(STORAGE_WARNING);
        // Written again as it is now, or every start would join it or warn.
        if (lostAttachments || joining) this.#unwritten.add(id);
      }
      if (this.#unwritten.size === 0) this.#reports.onStorageError("");
    } catch (error) {
      if (generation === this.#generation) this.#fail(error);
    }
  }

  update(id: string, content: DraftContent | null): void {
    const held = this.getConversation(id);
    if (draftsEqual(held, content)) return;
    const revision = (held?.revision ?? 0) + 1;
    const correctedRequestId = correctedSend(held, content);
    const updatedAt = new Date().toISOString();
    this.#drafts.set(id, content && { ...content, correctedRequestId, revision, updatedAt });
    this.#unwritten.add(id);
    const pause = this.#pauses.get(id) ?? createPause();
    this.#pauses.set(id, pause);
    pause.start(WRITE_DELAY_MS, () => void this.flush(id));
    if (!content) this.#tell(id);
  }

  /** Another tab is not done with it. It stays on the device, where `load` finds it anew. */
  unread(id: string): void {
    this.#drafts.delete(id);
    this.#versions.delete(id);
  }

  /** Waits for a write under way, too. Never rejects: a failed one is reported, and made again by the next flush. */
  async flush(id: string): Promise<void> {
    this.#pauses.get(id)?.cancel();
    if (this.#unwritten.delete(id)) this.#writes.set(id, this.#write(id));
    await this.#writes.get(id);
  }

  async #write(id: string): Promise<void> {
    this.#tell(id);
    const generation = this.#generation;
    const held = this.getConversation(id);
    // Another tab, or the next start, would open with it, and the next message would be written into that one.
    const draft = held && isUntouchedEdit(held) ? null : held;
    const versions = this.#seen(id);
    const seen = [...versions];
    const files = draft?.attachments ?? NO_FILES;
    // Earlier versions of the application gave it no name.
    const place = this.#places.get(files) || newClientRequestId();
    this.#places.set(files, place);
    const version = `${place}.${this.#tab}${draft?.updatedAt}`;
    if (draft) versions.add(version);
    try {
      if (draft) await this.#repository.putDraft(this.#userId, { id, version, draft }, seen);
      else await this.#repository.deleteDraft(this.#userId, id, seen);
      for (const old of seen) if (old !== version) versions.delete(old);
      if (generation === this.#generation && !this.getConversation(id)) this.#reports.onDraftRemoved?.(id);
      if (generation === this.#generation && this.#unwritten.size === 0) this.#reports.onStorageError("");
    } catch (error) {
      if (generation !== this.#generation) return;
      this.#unwritten.add(id);
      this.#fail(error);
    }
  }

  /** For a text that stays on screen in this tab. Another one may have finished with it, and taken it off the device. */
  writeAgain(id: string): void {
    if ((this.getConversation(id)?.updatedAt ?? "") >= this.#openedAt) this.#unwritten.add(id);
  }

  async flushAll(): Promise<void> {
    await Promise.all(Array.from(this.#drafts.keys(), (id) => this.flush(id)));
  }

  async retry(): Promise<void> {
    this.#reports.onStorageWarning("");
    await this.load();
    await this.flushAll();
  }

  /** Forgets what is held and what was still to be written; writes under way finish. */
  stop(): void {
    this.#generation += 1;
    for (const pause of this.#pauses.values()) pause.cancel();
    this.#versions.clear();
    const known = [...this.#drafts.keys()];
    this.#unwritten.clear();
    this.#drafts.clear();
    for (const id of known) this.#tell(id);
  }

  #seen(id: string): Set<string> {
    const versions = this.#versions.get(id) ?? new Set();
    this.#versions.set(id, versions);
    return versions;
  }

  #tell(id: string): void {
    for (const listener of this.#listeners.get(conversationOfDraft(id)) ?? []) listener();
  }

  #fail(error: unknown): void {
    console.warn("[drafts] storage failed", error);
    this.#reports.onStorageError(STORAGE_ERROR);
  }
}

/** A text that has taken the place of the whole old one corrects nothing. */
function correctedSend(held: ComposerDraft | null, next: DraftContent | null): string | undefined {
  const isRelated = held?.body[0] === next?.body[0] || held?.body.at(-1) === next?.body.at(-1);
  return isRelated && !next?.failedRequestId ? (held?.failedRequestId ?? held?.correctedRequestId) : undefined;
}
