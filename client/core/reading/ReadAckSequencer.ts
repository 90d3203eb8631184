import { readPositionNs } from "./readPosition.ts";

/** The furthest answer applied to a conversation, and the number of the acknowledgement that got it. */
interface Fence {
  position: bigint | null;
  order: number;
}

interface Acknowledgement {
  conversationId: string;
  pending: boolean;
  fence: Fence;
}

const MAX_REMEMBERED = 512;

/** Sends each read acknowledgement once, and lets through only answers that don't move the read position back. */
export class ReadAckSequencer {
  private readonly entries = new Map<string, Acknowledgement>();
  private owner = "";
  private sequence = 0;

  /** Resolves to nothing when there is nothing to apply. */
  async run<State extends { read_at?: string | null }>(
    owner: string,
    conversationId: string,
    messageId: string | null | undefined,
    clearManualUnread: boolean | undefined,
    send: () => Promise<State>,
  ): Promise<State | undefined> {
    if (owner !== this.owner) this.entries.clear();
    this.owner = owner;
    const order = ++this.sequence;
    // "Read everything" means something new each time.
    const key = JSON.stringify([conversationId, messageId || order, Boolean(clearManualUnread)]);
    if (this.entries.has(key)) return undefined;

    const entry = { conversationId, pending: true, fence: this.fenceOf(conversationId) };
    this.entries.set(key, entry);
    try {
      const state = await send();
      if (this.entries.get(key) !== entry) return undefined;
      const advanced = advance(entry.fence, readPositionNs(state.read_at ?? ""), order);
      entry.pending = false;
      this.forgetOldest();
      return advanced ? state : undefined;
    } catch (error) {
      if (this.entries.get(key) === entry) this.entries.delete(key);
      throw error;
    }
  }

  /** After "mark as unread" the same messages can be acknowledged again, and answers under way are void. */
  invalidate(conversationId: string): void {
    for (const [key, entry] of this.entries) {
      if (entry.conversationId === conversationId) this.entries.delete(key);
    }
  }

  clear(): void {
    this.entries.clear();
    this.owner = "";
  }

  private fenceOf(conversationId: string): Fence {
    const earlier = this.entries.values().find((entry) => entry.conversationId === conversationId);
    return earlier?.fence ?? { position: null, order: 0 };
  }

  private forgetOldest(): void {
    for (const [key, entry] of this.entries) {
      if (this.entries.size <= MAX_REMEMBERED) return;
      if (!entry.pending) this.entries.delete(key);
    }
  }
}

function advance(fence: Fence, position: bigint, order: number): boolean {
  if (fence.position !== null && (position < fence.position || (position === fence.position && order < fence.order))) {
    return false;
  }
  fence.position = position;
  fence.order = order;
  return true;
}
