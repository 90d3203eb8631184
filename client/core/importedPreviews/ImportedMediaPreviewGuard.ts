import type { Attachment, Message } from "../../records/message.ts";
import { reconcileAttachments } from "./reconcileAttachments.ts";
import { importedMessageKey, importedVideoPreviews, isImportedMessage, type VideoPreview } from "./videoPreviews.ts";

/** Taken before a history request, to tell afterwards what has overtaken it. */
export interface HistoryTicket {
  generation: number;
  eventRevision: number;
  request: number;
}

export interface HistoryVersion {
  generation: number;
  key: string;
  revision: number;
}

interface MessageFacts {
  knownPreviews: Map<string, string>;
  latest: Map<string, VideoPreview>;
  /** The number of the last event about the message. */
  eventRevision: number;
  server?: { request: number; revision: number; attachments: Attachment[] | undefined };
}

/**
 * The server rewrites imported messages after the fact, while older copies live on in caches and in answers under
 * way. This keeps the videos and previews of all copies in line with the newest version: an event beats every
 * history request made before it, and a later request beats an earlier one.
 */
export class ImportedMediaPreviewGuard {
  private account = "";
  private generation = 0;
  private eventSequence = 0;
  private stateSequence = 0;
  private historySequence = 0;
  private readonly facts = new Map<string, MessageFacts>();
  private readonly repairConversations = new Set<string>();
  /** By object identity: a copy of a message has no version. */
  private readonly historyVersions = new WeakMap<Message, HistoryVersion>();

  setAccount(account: string): void {
    if (account === this.account) return;
    this.account = account;
    this.generation += 1;
    this.facts.clear();
    this.repairConversations.clear();
  }

  revision(message: Message): number {
    return this.facts.get(importedMessageKey(message))?.server?.revision ?? 0;
  }

  historyVersion(message: Message): HistoryVersion | undefined {
    return this.historyVersions.get(message);
  }

  isCurrentVersion(message: Message, version: HistoryVersion | undefined): boolean {
    return (
      version?.generation === this.generation &&
      version.key === importedMessageKey(message) &&
      version.revision === this.revision(message)
    );
  }

  requiresFreshHistory(conversationId: string): boolean {
    return this.repairConversations.has(conversationId);
  }

  beginHistory(): HistoryTicket {
    return { generation: this.generation, eventRevision: this.eventSequence, request: ++this.historySequence };
  }

  isCurrentHistory(ticket: HistoryTicket): boolean {
    return ticket.generation === this.generation;
  }

  acceptHistory(messages: Message[], ticket: HistoryTicket): Message[] {
    if (!this.isCurrentHistory(ticket)) return messages;
    return this.applyWindow(mapOrKeep(messages, (message) => this.acceptCopy(message, ticket)));
  }

  /** An event's copy is authoritative; a cached one is not, and never overrides what the server said. */
  observe(message: Message, authoritative = true): void {
    if (!isImportedMessage(message)) return;
    const facts = this.factsOf(message);
    if (authoritative) {
      facts.eventRevision = ++this.eventSequence;
      facts.server = {
        request: this.historySequence,
        revision: ++this.stateSequence,
        attachments: message.attachments,
      };
    }
    this.rememberPreviews(message, authoritative, !authoritative && facts.server !== undefined);
  }

  /** The message as it is to be shown: the same object when nothing needs correcting. */
  apply(message: Message): Message {
    const facts = isImportedMessage(message) ? this.facts.get(importedMessageKey(message)) : undefined;
    if (!facts?.knownPreviews.size || !message.attachments?.length) return message;
    const server = facts.server && (facts.server.attachments ?? []);
    const attachments = reconcileAttachments(message.attachments, { ...facts, server });
    return attachments === message.attachments ? message : { ...message, attachments };
  }

  applyWindow<List extends readonly Message[]>(messages: List, observeFirst = false): List | Message[] {
    return mapOrKeep(messages, (message) => {
      if (observeFirst) this.observe(message, false);
      return this.apply(message);
    });
  }

  private acceptCopy(message: Message, ticket: HistoryTicket): Message {
    if (!isImportedMessage(message)) return message;
    const facts = this.factsOf(message);
    if (facts.server && (facts.eventRevision > ticket.eventRevision || facts.server.request > ticket.request)) {
      this.historyVersions.delete(message);
      const { attachments } = facts.server;
      return attachments === message.attachments ? message : { ...message, attachments };
    }
    const revision = ++this.stateSequence;
    facts.server = { request: ticket.request, revision, attachments: message.attachments };
    this.historyVersions.set(message, { generation: this.generation, key: importedMessageKey(message), revision });
    this.rememberPreviews(message, true, false);
    return message;
  }

  private rememberPreviews(message: Message, authoritative: boolean, knownOnly: boolean): void {
    const facts = this.factsOf(message);
    const previews = importedVideoPreviews(message);
    if (!knownOnly && (authoritative || previews.size > 0)) facts.latest = previews;
    if (previews.size > 0) this.repairConversations.add(message.conversation_id);
    for (const [previewId, { videoId }] of previews) {
      if (!knownOnly || !facts.knownPreviews.has(previewId)) facts.knownPreviews.set(previewId, videoId);
    }
  }

  private factsOf(message: Message): MessageFacts {
    const key = importedMessageKey(message);
    const facts = this.facts.get(key) ?? { knownPreviews: new Map(), latest: new Map(), eventRevision: 0 };
    this.facts.set(key, facts);
    return facts;
  }
}

export const importedPreviewGuard = new ImportedMediaPreviewGuard();

/** The list itself when no member changes, so that nothing redraws. */
function mapOrKeep<List extends readonly Message[]>(
  list: List,
  change: (message: Message) => Message,
): List | Message[] {
  const changed = list.map(change);
  return changed.some((message, index) => message !== list[index]) ? changed : list;
}
