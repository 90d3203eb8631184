import { newClientRequestId } from "../../core/requests/clientRequestId.ts";
import {
  type ComposerDraft,
  conversationOfDraft,
  DRAFT_MODES,
  type DraftContent,
  draftsEqual,
  isWorthKeeping,
  joinDrafts,
} from "./composerDraft.ts";
import type { DraftRepository } from "./IndexedDbDraftRepository.ts";

const WRITE_DELAY_MS = 250;
const STORAGE_ERROR = "Не удалось сохранить черновик на устройстве";
const STORAGE_WARNING = "Некоторые вложения черновика не удалось восстановить";

export type StoredDrafts = Pick<DraftRepository, "loadUserDrafts" | "putDraft" | "deleteDraft">;

interface StorageReports {
  /** With the empty text once all is well again. */
  onStorageError(text: string): void;
  onStorageWarning(text: string): void;
  /** Once they have joined those that were begun meanwhile. */
  onDraftsRead?(ids: readonly string[]): void;
  /** Once it is off the device. */
  onDraftRemoved?(id: string): void;
}

/** One user's drafts by `draftId`: in memory at once, on the device a moment after the last change. */
export class ConversationDraftStore {
  readonly #userId: string;
  readonly #repository: StoredDrafts;
  readonly #reports: StorageReports;

  readonly #drafts = new Map<string, ComposerDraft | null>();
  readonly #draftRevisions = new Map<string, number>();
  readonly #unwritten = new Set<string>();
  /** The last of each draft. */
  readonly #writes = new Map<string, Promise<void>>();
  readonly #timers = new Map<string, ReturnType<typeof setTimeout>>();
  readonly #listeners = new Map<string, Set<() => void>>();
  /** Raised when the drafts are given up, so that a load or a failed write of before does not revive them. */
  #generation = 0;
  #reading: Promise<void> | undefined;
  #isRead = false;

  constructor(userId: string, repository: StoredDrafts, reports: StorageReports) {
    this.#userId = userId;
    this.#repository = repository;
    this.#reports = reports;
  }

  getConversation(id: string): ComposerDraft | null {
    return this.#drafts.get(id) ?? null;
  }

  /** The one in the chat's field. */
  shownDraft(conversationId: string): ComposerDraft | null {
    const inField = this.draftsOf(conversationId).filter(({ place }) => !place);
    return DRAFT_MODES.flatMap((mode) => inField.filter((draft) => draft.mode === mode)).at(-1) ?? null;
  }

  /** Raised by every change in the chat's field, so that a late answer can tell whether the user has written since. */
  draftRevision(conversationId: string): number {
    return this.#draftRevisions.get(conversationId) ?? 0;
  }

  get ids(): string[] {
    return [...this.#drafts].flatMap(([id, draft]) => (draft ? id : []));
  }

  draftsOf(conversationId: string): ComposerDraft[] {
    const isOfChat = (id: string) => id === conversationId || id.startsWith(`${conversationId}#`);
    return [...this.#drafts].flatMap(([id, draft]) => (draft && isOfChat(id) ? draft : []));
  }

  /** Listeners hear of typing when it pauses, and of a removal at once. */
  subscribeConversation(conversationId: string, listener: () => void): () => void {
    const listeners = this.#listeners.get(conversationId) ?? new Set();
    this.#listeners.set(conversationId, listeners.add(listener));
    return () => listeners.delete(listener);
  }

  /** Reads the device once, and puts what it holds above what was typed meanwhile. */
  load(): Promise<void> {
    return (this.#reading ??= this.#load());
  }

  async #load(): Promise<void> {
    const generation = this.#generation;
    try {
      const stored = await this.#repository.loadUserDrafts(this.#userId);
      if (generation !== this.#generation) return;
      this.#isRead = true;
      for (const { id, draft: written, lostAttachments } of stored) {
        const draft = { ...written, place: placeAfterRestart(written) };
        const typedMeanwhile = this.getConversation(id);
        if (typedMeanwhile) this.update(id, joinDrafts(draft, typedMeanwhile));
        else this.#drafts.set(id, draft);
        this.#tell(id);
        if (!lostAttachments) continue;
        this.#reports.onStorageWarning(STORAGE_WARNING);
        // Written again without them, or every start would warn.
        this.#unwritten.add(id);
      }
      if (this.#unwritten.size === 0) this.#reports.onStorageError("");
      this.#reports.onDraftsRead?.(stored.map(({ id }) => id));
    } catch (error) {
      if (generation !== this.#generation) return;
      this.#reading = undefined;
      this.#fail(error);
    }
  }

  /** An edit and a forward last until they are ended, even if emptied. */
  update(id: string, changed: DraftContent | null): void {
    const held = this.getConversation(id);
    const content = changed?.mode === "compose" && !isWorthKeeping(changed) ? null : changed;
    if (draftsEqual(held, content)) return;
    const conversationId = conversationOfDraft(id);
    const isInField = [held, content].some((draft) => draft && !draft.place);
    if (isInField) this.#draftRevisions.set(conversationId, this.draftRevision(conversationId) + 1);
    const revision = (held?.revision ?? 0) + 1;
    const updatedAt = new Date().toISOString();
    this.#drafts.set(id, content && { ...content, revision, textId: textIdOf(held, content), updatedAt });
    this.#unwritten.add(id);
    clearTimeout(this.#timers.get(id));
    this.#timers.set(
      id,
      setTimeout(() => void this.flush(id), WRITE_DELAY_MS),
    );
    if (!content) this.#tell(id);
  }

  /** Waits for a write under way, too. Never rejects: a failed one is reported, and made again by the next flush. */
  async flush(id: string): Promise<void> {
    clearTimeout(this.#timers.get(id));
    if (this.#unwritten.delete(id)) this.#writes.set(id, this.#write(id));
    await this.#writes.get(id);
  }

  /** Another tab's text had taken the place of what was typed here, and of its files, and now leaves the device. */
  writeAgain(id: string): void {
    const draft = this.getConversation(id);
    if (draft && this.#writes.has(id)) this.update(id, { ...draft, attachments: [...draft.attachments] });
  }

  async #write(id: string): Promise<void> {
    this.#tell(id);
    // It would replace words that nobody has seen. Once they are read, nothing is awaited: the page may be ending.
    if (!this.#isRead) await this.load();
    if (!this.#isRead) return void this.#unwritten.add(id);
    const generation = this.#generation;
    const held = this.getConversation(id);
    // Another tab, or the next start, would open with it, and the next message would be written into that one.
    const draft = held && isWorthKeeping(held) ? held : null;
    try {
      if (draft) await this.#repository.putDraft(this.#userId, id, draft);
      else await this.#repository.deleteDraft(this.#userId, id);
      if (generation === this.#generation && !this.getConversation(id)) this.#reports.onDraftRemoved?.(id);
      if (generation === this.#generation && this.#unwritten.size === 0) this.#reports.onStorageError("");
    } catch (error) {
      if (generation !== this.#generation) return;
      this.#unwritten.add(id);
      this.#fail(error);
    }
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
    for (const timer of this.#timers.values()) clearTimeout(timer);
    const known = [...this.#drafts.keys()];
    this.#unwritten.clear();
    this.#drafts.clear();
    for (const id of known) this.#tell(id);
  }

  #tell(id: string): void {
    for (const listener of this.#listeners.get(conversationOfDraft(id)) ?? []) listener();
  }

  #fail(error: unknown): void {
    console.warn("[drafts] storage failed", error);
    this.#reports.onStorageError(STORAGE_ERROR);
  }
}

/** What was on its way when its page ended. The rest of a forward is in the field again. */
function placeAfterRestart({ mode, place }: DraftContent): DraftContent["place"] {
  if (place !== "sending") return place;
  return mode === "edit" ? "aside" : undefined;
}

function textIdOf(held: ComposerDraft | null, { body, failedRequestId }: DraftContent): string {
  if (failedRequestId) return failedRequestId;
  const before = held?.body ?? "";
  // What is typed in the place of the whole old text corrects nothing. Photos that had none get a caption.
  const isCorrection = !before || before[0] === body[0] || before.at(-1) === body.at(-1);
  return (isCorrection && held?.textId) || (body && newClientRequestId());
}
