import { EventEmitter } from "node:events";
import type { Readable, Writable } from "node:stream";
import type { CDPSession } from "playwright";

/** A conversation with the browser or with one of its pages. Only the protocol's types are Playwright's. */
export interface DevTools {
  send: CDPSession["send"];
  on: CDPSession["on"];
  /** The conversation with a target that has been attached. */
  session(sessionId: string): DevTools;
}

interface Incoming {
  id?: number;
  result?: unknown;
  error?: { message: string };
  method?: string;
  params?: { sessionId?: string };
  sessionId?: string;
}

type PendingCall = PromiseWithResolvers<unknown> & { method: string; sessionId?: string };

const GONE = /closed|crashed|context|Invalid InterceptionId|not found|No target|Not attached|navigated/i;

/** For `catch` on a command that may find its page, document or request gone. Any other failure is reported. */
export function unlessGone(error: Error): undefined {
  if (!GONE.test(error.message)) console.error("[stand-in]", error);
}

/** Speaks the DevTools protocol over the pipes of `--remote-debugging-pipe`, which no other program can reach. */
export function connectDevTools(input: Writable, output: Readable): DevTools {
  const sessions = new Map<string | undefined, EventEmitter>();
  const calls = new Map<number, PendingCall>();
  let lastId = 0;
  let closed = false;

  function open(sessionId?: string): DevTools {
    const events = new EventEmitter();
    sessions.set(sessionId, events);
    const send = (method: string, params?: object) => {
      if (closed || !sessions.has(sessionId)) return Promise.reject(new Error(`${method}: target closed`));
      const call = { ...Promise.withResolvers(), method, sessionId };
      calls.set(++lastId, call);
      input.write(`${JSON.stringify({ id: lastId, method, params, sessionId })}\0`);
      return call.promise;
    };
    return { send, on: events.on.bind(events), session: open } as unknown as DevTools;
  }

  function settle(id: number, { result, error }: Incoming): void {
    const call = calls.get(id);
    calls.delete(id);
    if (error) call?.reject(new Error(`${call.method}: ${error.message}`));
    else call?.resolve(result);
  }

  function abandon(isAffected: (call: PendingCall) => boolean): void {
    for (const [id, call] of calls) if (isAffected(call)) settle(id, { error: { message: "target closed" } });
  }

  function receive(message: Incoming): void {
    if (message.id) return settle(message.id, message);
    if (message.method === "Target.detachedFromTarget") {
      const ended = message.params?.sessionId;
      abandon((call) => call.sessionId === ended);
      sessions.get(ended)?.emit("close");
      sessions.delete(ended);
    }
    sessions.get(message.sessionId)?.emit(message.method ?? "", message.params);
  }

  readMessages(output, (text) => receive(JSON.parse(text)));
  for (const pipe of [input, output]) pipe.on("error", () => output.destroy());
  output.on("close", () => {
    closed = true;
    abandon(() => true);
  });
  return open();
}

/** Each message ends with a zero byte. */
function readMessages(output: Readable, onMessage: (text: string) => void): void {
  let begun = "";
  output.setEncoding("utf8").on("data", (chunk: string) => {
    const parts = chunk.split("\0");
    const rest = parts.pop();
    for (const part of parts) {
      const text = begun + part;
      begun = "";
      // One by one, so that whatever awaits a reply has gone on before the next event is handled.
      setImmediate(onMessage, text);
    }
    begun += rest;
  });
}
