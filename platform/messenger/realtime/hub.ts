import { randomUUID } from "node:crypto";
import { EventEmitter } from "node:events";
import type { WebSocket } from "ws";
import type { ConversationDiscussion } from "../../../client/records/conversation.ts";
import { timeText } from "../timeText.ts";

export interface ServerEvent {
  type: string;
  conversation_id?: string;
  payload: unknown;
  group_details_changed?: boolean;
  discussion?: ConversationDiscussion;
}

export interface RealtimeHub {
  /** Tells when a user's first socket opens and when their last one closes. */
  presence: EventEmitter<{ changed: [userId: string] }>;
  attach(socket: WebSocket, caller: { userId: string; sessionId: string }, lastEventId: string): void;
  publish(userId: string, event: ServerEvent): void;
  /** For what each of a user's devices is told in its own words. */
  publishToSession(userId: string, sessionId: string, event: ServerEvent): void;
  /** For what is worthless later, such as typing: it is never replayed. */
  signal(userId: string, event: ServerEvent): void;
  /** Who has connected since the start. Events for anyone else need not be built. */
  hasListened(userId: string): boolean;
  listenerIds(): string[];
  socketCount(userId: string): number;
  hasSocket(userId: string, sessionId: string): boolean;
  endSession(userId: string, sessionId: string): void;
  /** Drops sockets the way a failing network does; without a user, everyone's. */
  cut(userId?: string): void;
}

interface LogEntry {
  id: string;
  /** Absent for a signal, whose id only marks a place in the log. */
  frame?: string;
  /** Set when only this session is to hear of it. */
  sessionId?: string;
}

interface Listener {
  sessionIds: Map<WebSocket, string>;
  log: LogEntry[];
}

export const SESSION_ENDED = 4001;
const LOG_LENGTH = 2000;

export function createRealtimeHub(): RealtimeHub {
  const listeners = new Map<string, Listener>();
  const presence: RealtimeHub["presence"] = new EventEmitter();

  function send(userId: string, event: ServerEvent, replayable: boolean, sessionId?: string): void {
    const listener = listeners.get(userId);
    if (!listener) return;
    const id = randomUUID();
    const frame = JSON.stringify({ conversation_id: "", ...event, event_id: id, occurred_at: timeText(Date.now()) });
    if (listener.log.push(replayable ? { id, frame, sessionId } : { id }) > LOG_LENGTH) listener.log.shift();
    for (const [socket, own] of listener.sessionIds) if (!sessionId || sessionId === own) socket.send(frame);
  }

  function detach(userId: string, socket: WebSocket): void {
    const sockets = listeners.get(userId)?.sessionIds;
    if (sockets?.delete(socket) && sockets.size === 0) presence.emit("changed", userId);
  }

  return {
    presence,
    attach(socket, { userId, sessionId }, lastEventId) {
      const listener: Listener = listeners.get(userId) ?? { sessionIds: new Map(), log: [] };
      listeners.set(userId, listener);
      replay(listener.log, lastEventId, socket, sessionId);
      listener.sessionIds.set(socket, sessionId);
      socket.on("close", () => detach(userId, socket));
      if (listener.sessionIds.size === 1) presence.emit("changed", userId);
    },
    publish: (userId, event) => send(userId, event, true),
    publishToSession: (userId, sessionId, event) => send(userId, event, true, sessionId),
    signal: (userId, event) => send(userId, event, false),
    hasListened: (userId) => listeners.has(userId),
    listenerIds: () => [...listeners.keys()],
    socketCount: (userId) => listeners.get(userId)?.sessionIds.size ?? 0,
    hasSocket: (userId, sessionId) => [...(listeners.get(userId)?.sessionIds.values() ?? [])].includes(sessionId),
    endSession(userId, sessionId) {
      for (const [socket, id] of listeners.get(userId)?.sessionIds ?? []) {
        if (id !== sessionId) continue;
        socket.close(SESSION_ENDED);
        detach(userId, socket);
      }
    },
    cut(onlyUserId) {
      for (const [userId, listener] of listeners) {
        if (onlyUserId && userId !== onlyUserId) continue;
        for (const socket of listener.sessionIds.keys()) {
          socket.terminate();
          detach(userId, socket);
        }
      }
    },
  };
}

/** After an id that the log no longer holds nothing is replayed: the client reloads after a reconnect anyway. */
function replay(log: LogEntry[], lastEventId: string, socket: WebSocket, ownSessionId: string): void {
  const last = log.findLastIndex((entry) => entry.id === lastEventId);
  if (last < 0) return;
  for (const { frame, sessionId = ownSessionId } of log.slice(last + 1)) {
    if (frame && sessionId === ownSessionId) socket.send(JSON.stringify({ ...JSON.parse(frame), replayed: true }));
  }
}
