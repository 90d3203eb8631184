import { isSameRecord } from "../../records/sameRecord.ts";
import { apiListContacts } from "../../core/endpoints/contacts.ts";
import type { ConversationSummary } from "../../records/conversation.ts";
import type { Message } from "../../records/message.ts";
import { type AppRuntime, defineResource } from "../../runtime/runtime.ts";
import { currentSession } from "../sessionState.ts";
import { contactBook, contactNameOf } from "./contactBook.ts";

export interface ContactHandlers {
  /** Never fails: without an address book the names are those of the server. */
  loadContacts(accessToken: string): Promise<void>;
  reloadContactsOnce(): void;
  /** Looks for a name that another device may just have given to the user: now, and twice more within seconds. */
  ensureContactKnown(userId: string | undefined): void;
  ensureDmPeerContact(conversation: ConversationSummary): void;
  /** `conversation` is the message's chat as the list holds it. */
  ensureMessageSenderContact(message: Message, conversation: ConversationSummary | undefined): void;
}

declare module "../../runtime/runtime.ts" {
  interface Handlers {
    contacts: ContactHandlers;
  }
}

const RETRY_DELAYS_MS = [1500, 5000];

const reloads = defineResource("contactReloads", "account", (app) => {
  const retries = new Map<string, ReturnType<typeof setTimeout>[]>();
  app.account?.signal.addEventListener("abort", () => [...retries.values()].flat().forEach(clearTimeout));
  return { running: false, retries };
});

export function createContactHandlers(app: AppRuntime): ContactHandlers {
  const book = app.slice(contactBook);

  async function loadContacts(accessToken: string) {
    const account = app.account;
    const reply = await apiListContacts(accessToken).catch(() => null);
    if (app.account !== account) return;
    const contactsByUserId = Object.fromEntries((reply?.contacts ?? []).map((one) => [one.contact_user_id, one]));
    // Every name on screen depends on this record, and most reloads bring nothing new.
    const changed = !isSameRecord(contactsByUserId, book.get().contactsByUserId);
    book.set({ loaded: reply !== null, ...(changed && { contactsByUserId }) });
  }

  function reloadContactsOnce() {
    const session = currentSession(app);
    const state = app.resource(reloads);
    if (!session || state.running) return;
    state.running = true;
    void loadContacts(session.accessToken).finally(() => (state.running = false));
  }

  function cancelContactRetries(userId: string) {
    const { retries } = app.resource(reloads);
    retries.get(userId)?.forEach(clearTimeout);
    retries.delete(userId);
  }

  function ensureContactKnown(userId: string | undefined) {
    if (!userId) return;
    const isKnown = () => contactNameOf(book.get().contactsByUserId, userId) !== "";
    if (isKnown()) return cancelContactRetries(userId);
    reloadContactsOnce();
    const { retries } = app.resource(reloads);
    if (retries.has(userId)) return;
    const retry = (delay: number) => {
      if (isKnown() || delay === RETRY_DELAYS_MS.at(-1)) cancelContactRetries(userId);
      if (!isKnown()) reloadContactsOnce();
    };
    retries.set(
      userId,
      RETRY_DELAYS_MS.map((delay) => setTimeout(() => retry(delay), delay)),
    );
  }

  return {
    loadContacts,
    reloadContactsOnce,
    ensureContactKnown,
    ensureDmPeerContact(conversation) {
      if (conversation.type === "dm") ensureContactKnown(conversation.peer_user_id);
    },
    ensureMessageSenderContact({ sender_id }, conversation) {
      const ownId = currentSession(app)?.user.id;
      if (ownId && sender_id !== ownId && conversation?.type === "dm") ensureContactKnown(sender_id);
    },
  };
}
