import { readStored, readStoredJson, storedKeys, writeStored } from "../../core/storage/webStorage.ts";
import { isUnsentMessage, type Message } from "../../records/message.ts";
import { soundMessages } from "../../records/soundRecords.ts";
import { type AppRuntime, defineResource } from "../../runtime/runtime.ts";
import { defineSlice } from "../../runtime/slice.ts";
import { currentUserId } from "../../session/login.ts";
import { composerState, warnOfStorage } from "../drafts/composerState.ts";
import { draftRepository, draftStore } from "../drafts/draftStore.ts";
import { clearStoredWindows } from "../history/storedWindows.ts";
import { requestIdOf } from "../messages/messageMerge.ts";
import { sortUniqueMessages } from "../messages/messageOrder.ts";
import { localMedia } from "../messages/optimisticMessages.ts";
import { timeAfter } from "../ordering.ts";
import { pollDraftKey } from "./pollDraftKey.ts";

export interface Keeping {
  files?: readonly File[];
  /** Someone else keeps it across a restart. */
  inMemoryOnly?: boolean;
}

interface Unsent extends Keeping {
  message: Message;
  /** Aborts when the user takes the message back, or signs out. */
  readonly withdrawal: AbortController;
}

/** Long enough for the server's pictures to have taken the place of the local ones. */
const PREVIEWS_LINGER_MS = 60_000;
const NOT_STORED = "На устройстве нет места: неотправленные сообщения пропадут, если закрыть приложение";

/**
 * Every message of the user that the server has not confirmed, by request id. Each is written at once and under a key
 * of its own, so that neither a crash nor another tab can take it; the windows of history only show copies.
 */
export const outbox = defineResource("outbox", "account", (app) => new Outbox(app));

/** By chat. */
export const failedSends = defineSlice("failedSends", "account", () => ({
  latest: {} as Partial<Record<string, Message>>,
}));

/** It only found no way to the server, and can go as it is. */
export function isWaiting({ delivery_status, refused }: Message): boolean {
  return delivery_status === "failed" && !refused;
}

class Outbox {
  readonly #app: AppRuntime;
  readonly #userId: string;
  readonly #unsent = new Map<string, Unsent>();

  constructor(app: AppRuntime) {
    this.#app = app;
    this.#userId = currentUserId(app);
    app.account?.signal.addEventListener("abort", () => this.#unsent.forEach(({ withdrawal }) => withdrawal.abort()));
    for (const stored of soundMessages(storedKeys(unsentKey(this.#userId)).map(readStoredJson))) this.#adopt(stored);
    this.#publish();
  }

  /**
   * Another tab has written this key: its message has failed there, or has been sent or deleted. A tab that slept hears
   * of it late, when the device may hold something newer.
   */
  follow({ key, newValue }: Pick<StorageEvent, "key" | "newValue">) {
    const prefix = unsentKey(this.#userId);
    if (!key?.startsWith(prefix)) return;
    const held = this.get(key.slice(prefix.length))?.message;
    const [stored] = soundMessages([JSON.parse(newValue ?? "0")]);
    const { messages } = this.#app.do;
    if (!held && stored?.delivery_status === "pending") {
      this.#dropDraftOf(stored);
      this.#app.resource(draftStore).writeAgain(stored.conversation_id);
    }
    if (!held && stored?.delivery_status === "failed") messages.upsertMessage(this.#adopt(stored));
    if (!stored && held?.delivery_status === "failed") messages.removeMessageLocally(held.id, held.conversation_id);
    this.#publish();
  }

  get messages(): Message[] {
    return Array.from(this.#unsent.values(), ({ message }) => message);
  }

  get(requestId: string): Unsent | undefined {
    return this.#unsent.get(requestId);
  }

  messagesOf(conversationId: string): Message[] {
    return sortUniqueMessages(this.messages.filter((message) => message.conversation_id === conversationId));
  }

  keep(message: Message, { files, inMemoryOnly }: Keeping) {
    const requestId = requestIdOf(message);
    const before = this.get(requestId);
    if (before && files) releasePreviews(before.message);
    const withdrawal = new AbortController();
    this.#unsent.set(requestId, { message, files: files ?? before?.files, inMemoryOnly, withdrawal });
    this.#publish();
    if (!inMemoryOnly) this.#store(message, files);
  }

  patch(requestId: string, patch: Partial<Message>) {
    const unsent = this.get(requestId);
    if (!unsent) return;
    unsent.message = { ...unsent.message, ...patch };
    this.#app.do.messages.upsertMessage(unsent.message, true);
    if (!(patch.delivery_status || patch.created_at) || unsent.inMemoryOnly) return;
    // For the other tabs and the next start. If it is gone, one of them has seen it arrive.
    const key = unsentKey(this.#userId, requestId);
    if (readStored(key)) writeStored(key, JSON.stringify(unsent.message));
    this.#publish();
  }

  /** After a restart they are read from the device. Null unless all of them are still there. */
  async filesOf(requestId: string): Promise<readonly File[] | null> {
    const unsent = this.get(requestId);
    const count = unsent?.message.attachments?.length;
    if (!unsent || !count || unsent.files || unsent.inMemoryOnly) return unsent?.files ?? [];
    const repository = this.#app.resource(draftRepository);
    const files = await repository.loadFiles(this.#userId, filesOwner(requestId)).catch(warnOfFiles);
    if (files?.length !== count) return null;
    if (!unsent.files && this.#app.resource(outbox) === this) {
      unsent.files = files;
      this.patch(requestId, localMedia(unsent.message, files));
    }
    return files;
  }

  /** The server has it. Those written after it stay below it, whatever time the server has given it. */
  settle(sent: Message) {
    const settled = this.get(requestIdOf(sent))?.message;
    if (settled?.conversation_id !== sent.conversation_id || isUnsentMessage(sent)) return;
    this.#forget(settled);
    // The draft of a poll stays until that poll has arrived, by whichever way.
    const draftKey = pollDraftKey(this.#userId, sent.conversation_id);
    if (settled.pending_poll && readStored(draftKey)?.includes(requestIdOf(sent))) writeStored(draftKey, null);
    let previous = sent.created_at;
    for (const message of this.messagesOf(sent.conversation_id)) {
      if (message.created_at < settled.created_at) continue;
      previous = timeAfter(message.created_at, previous);
      this.patch(requestIdOf(message), { created_at: previous });
    }
  }

  withdraw(messageId: string) {
    const unsent = this.get(messageId.replace(/^local-/, ""));
    unsent?.withdrawal.abort();
    if (unsent) this.#forget(unsent.message);
  }

  /** A cached stretch of history with just the unsent messages that there are now. */
  joinedTo(conversationId: string, cached: readonly Message[]): readonly Message[] {
    const others = cached.filter(({ id }) => !id.startsWith("local-"));
    for (const message of others) this.settle(message);
    const unsent = this.messagesOf(conversationId);
    // Brings their pictures back. What is missing is said when the user sends the message again.
    for (const message of unsent) void this.filesOf(requestIdOf(message));
    return unsent.length === 0 && others.length === cached.length ? cached : sortUniqueMessages([...others, ...unsent]);
  }

  /** Its request has ended with its page or failed there, and the addresses of its files are that page's. */
  #adopt(stored: Message): Message {
    const message = { ...stored, ...localMedia(stored, []), delivery_status: "failed" as const };
    this.#unsent.set(requestIdOf(message), { message, withdrawal: new AbortController() });
    return message;
  }

  /** Another tab is sending it, perhaps finished there. Here it would wait to be sent a second time. */
  #dropDraftOf({ conversation_id: conversationId, body, attachments = [] }: Message) {
    const draft = this.#app.resource(draftStore).getConversation(conversationId);
    if (!draft?.body.trim()) return;
    if (body.startsWith(draft.body.trim()) && draft.attachments.length === attachments.length) {
      void this.#app.do.drafts.replaceDraft(conversationId, null);
    }
  }

  #store(message: Message, files: readonly File[] = []) {
    const requestId = requestIdOf(message);
    if (files.length > 0) this.#storeFiles(requestId, files);
    const write = () => writeStored(unsentKey(this.#userId, requestId), JSON.stringify(message));
    if (write()) return;
    // What the cache holds, the server has too.
    clearStoredWindows(this.#userId);
    if (!write()) this.#warn();
  }

  #publish() {
    const failed = sortUniqueMessages(this.messages.filter(({ delivery_status }) => delivery_status === "failed"));
    const latest = Object.fromEntries(failed.map((message) => [message.conversation_id, message]));
    this.#app.slice(failedSends).set({ latest });
  }

  #forget(message: Message) {
    const requestId = requestIdOf(message);
    if (message.attachments?.length && !this.get(requestId)?.inMemoryOnly) this.#storeFiles(requestId, []);
    this.#unsent.delete(requestId);
    writeStored(unsentKey(this.#userId, requestId), null);
    releasePreviews(message);
    this.#publish();
    const { draftStorageWarning } = this.#app.slice(composerState).get();
    if (this.#unsent.size === 0 && draftStorageWarning === NOT_STORED) warnOfStorage(this.#app, "");
  }

  #storeFiles(requestId: string, files: readonly File[]) {
    this.#app
      .resource(draftRepository)
      .putFiles(this.#userId, filesOwner(requestId), files)
      .catch((error: unknown) => {
        warnOfFiles(error);
        if (this.get(requestId) && this.#app.resource(outbox) === this) this.#warn();
      });
  }

  #warn() {
    warnOfStorage(this.#app, NOT_STORED);
  }
}

/** Their files lie with the drafts, and go with them. */
export function clearStoredOutbox(_app: AppRuntime, userId: string) {
  for (const key of [unsentKey(userId), pollDraftKey(userId)].flatMap(storedKeys)) writeStored(key, null);
}

export function unsentKey(userId: string, requestId = ""): string {
  return `velmo.chat.unsent.v1:${encodeURIComponent(userId)}:${requestId}`;
}

function filesOwner(requestId: string): string {
  return `unsent:${requestId}`;
}

function releasePreviews({ attachments = [] }: Message) {
  for (const { url } of attachments) {
    if (url.startsWith("blob:")) setTimeout(() => URL.revokeObjectURL(url), PREVIEWS_LINGER_MS);
  }
}

function warnOfFiles(error: unknown): undefined {
  console.warn("[sending] files not read or written", error);
}
