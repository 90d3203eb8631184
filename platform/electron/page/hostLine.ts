import type { Wire } from "./wire.ts";

/** A request of the preload's world. One with an id awaits a reply. */
export interface PageRequest {
  name: string;
  values: unknown[];
  id?: number;
}

export type Reply = { value: unknown } | { failure: string };

export type HostMessage = { channel: string; values: unknown[] } | { id: number; reply: Reply };

export interface HostLine {
  tell(name: string, ...values: unknown[]): void;
  ask(name: string, ...values: unknown[]): Promise<unknown>;
  /** Blocks the page until the host has answered. */
  askNow(name: string, ...values: unknown[]): unknown;
  onChannel: (channel: string, values: unknown[]) => void;
}

/** The globals of the preload's world through which the two processes reach each other. */
interface LineEnds {
  toHost(text: string): void;
  fromHost(text: string): void;
}

/** The preload world's line to the host process. Its source runs there, so it stands alone. */
export function connectToHost(wire: Wire, syncPath: string, password: string): HostLine {
  const ends = globalThis as unknown as LineEnds;
  const awaited = new Map<number, (reply: Reply) => void>();
  let lastId = 0;

  function resultOf(reply: Reply): unknown {
    if ("failure" in reply) throw new Error(reply.failure);
    return reply.value;
  }

  const line: HostLine = {
    tell: (name, ...values) => ends.toHost(wire.encode({ name, values })),
    async ask(name, ...values) {
      const id = ++lastId;
      ends.toHost(wire.encode({ name, values, id }));
      return resultOf(await new Promise((resolve) => awaited.set(id, resolve)));
    },
    askNow(name, ...values) {
      // Intercepted before it reaches any network. The page could send one too, but lacks the password.
      const request = new XMLHttpRequest();
      request.open("POST", location.origin + syncPath, false);
      request.send(password + wire.encode({ name, values }));
      return resultOf(wire.decode(request.responseText));
    },
    onChannel() {},
  };

  ends.fromHost = (text) => {
    const message = wire.decode<HostMessage>(text);
    if ("channel" in message) return line.onChannel(message.channel, message.values);
    awaited.get(message.id)?.(message.reply);
    awaited.delete(message.id);
  };
  return line;
}
