import { isRecord } from "../../../shared/untrusted.ts";
import { backoffWithJitter } from "../../core/scheduling/backoff.ts";
import type { RealtimeEvent } from "../../records/realtimeEvent.ts";
import type { RealtimeState } from "../../frame/realtime/realtimeLink.ts";
import type { RecentIds } from "./RecentIds.ts";

export type RealtimeSocket = Pick<WebSocket, "onopen" | "onmessage" | "onerror" | "onclose" | "close">;

export interface RealtimeConnectionOptions {
  /** Ids of the applied events. They outlive the connection, so that the next one asks for what followed. */
  events: RecentIds;
  /** Events may have been missed since the connection before this one. */
  followsGap?: boolean;
  openSocket(lastEventId: string): RealtimeSocket;
  onState(state: Exclude<RealtimeState, "idle">): void;
  onEvent(event: RealtimeEvent): void;
  /** Events may have been missed: everything has to be read again. */
  onGap(): void;
  onSessionEnded(): void;
}

const OPEN_TIMEOUT_MS = 15_000;
const RECONNECT_NOW_DELAY_MS = 250;
const SESSION_ENDED_CODE = 4001;

/** Keeps one socket open for one session, with back-off, until it is stopped. */
export class RealtimeConnection {
  readonly #options: RealtimeConnectionOptions;
  #socket: RealtimeSocket | null = null;
  /** Waits either for the socket to open or for the next attempt, never for both. */
  #timer: ReturnType<typeof setTimeout> | undefined;
  #attempt = 0;
  /** The start-up loads cover only the first socket; each later one follows a time without events. */
  #isFirstSocket = true;

  constructor(options: RealtimeConnectionOptions) {
    this.#options = options;
    this.#connect();
  }

  /** For a machine that woke up or came back online: its socket may look open and be dead. */
  reconnectNow(): void {
    this.stop();
    this.#wait(RECONNECT_NOW_DELAY_MS, () => this.#connect());
    this.#options.onGap();
  }

  stop(): void {
    clearTimeout(this.#timer);
    this.#isFirstSocket = false;
    const socket = this.#socket;
    this.#socket = null;
    if (!socket) return;
    socket.onopen = socket.onmessage = socket.onerror = socket.onclose = null;
    socket.close();
  }

  #connect(): void {
    const { events, openSocket, onState, onGap, onSessionEnded } = this.#options;
    onState("connecting");
    let socket: RealtimeSocket;
    try {
      socket = this.#socket = openSocket(events.last);
    } catch {
      this.#retry();
      return;
    }
    this.#wait(OPEN_TIMEOUT_MS, () => this.#retry());
    socket.onopen = () => {
      clearTimeout(this.#timer);
      this.#attempt = 0;
      if (!this.#isFirstSocket || this.#options.followsGap) onGap();
      onState("connected");
    };
    socket.onmessage = ({ data }) => this.#receive(data);
    socket.onerror = () => onState("fallback");
    socket.onclose = ({ code }) => {
      if (code !== SESSION_ENDED_CODE) return this.#retry();
      this.stop();
      onSessionEnded();
    };
  }

  #receive(frame: unknown): void {
    const { events, onEvent, onGap } = this.#options;
    try {
      const event = parseEvent(frame);
      const id = event.event_id ?? "";
      if (events.has(id)) return;
      onEvent(event);
      events.remember(id);
    } catch (error) {
      // The parser's message quotes the frame, which may be somebody's words.
      console.warn("[realtime] an event could not be applied", error instanceof SyntaxError ? error.name : error);
      onGap();
    }
  }

  #retry(): void {
    this.stop();
    this.#options.onState("fallback");
    this.#wait(backoffWithJitter(this.#attempt++), () => this.#connect());
  }

  #wait(delayMs: number, then: () => void): void {
    clearTimeout(this.#timer);
    this.#timer = setTimeout(then, delayMs);
  }
}

function parseEvent(frame: unknown): RealtimeEvent {
  const event: unknown = JSON.parse(String(frame));
  if (!isRecord(event) || typeof event.type !== "string") throw new TypeError("The frame is no event");
  return event as unknown as RealtimeEvent;
}
