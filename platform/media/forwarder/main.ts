// The forwarder's process: it takes the sockets of admitted pages, and commands, from the process that started it.
import { type IncomingHttpHeaders, IncomingMessage } from "node:http";
import type { Socket } from "node:net";
import { DisconnectReason, LeaveRequest_Action, SignalResponse } from "@livekit/protocol";
import { type WebSocket, WebSocketServer } from "ws";
import { messageOf } from "../../../shared/untrusted.ts";
import { type Commands, createCommands } from "./commands.ts";
import type { Entrant } from "./Member.ts";
import { PageMember } from "./PageMember.ts";
import { Rooms } from "./Room.ts";

/**
 * Crosses the process channel together with the page's raw socket.
 */
export interface Arrival {
  entrant: Entrant;
  autoSubscribe: boolean;
  /** The page hopes to go on with the connections that it had. */
  resumes: boolean;
  /**
   * Copied onto a blank request in `receive`, because the handshake is answered here while the
   * HTTP request was parsed in the other process.
   */
  headers: IncomingHttpHeaders;
}

interface Command {
  id: number;
  name: keyof Commands;
  values: unknown[];
}

/**
 * Told apart by whether `arrival` is present. A socket travels with an arrival; a command has an
 * id that its answer repeats.
 */
export type Order = { arrival: Arrival } | Command;

export interface Answer {
  id: number;
  value?: unknown;
  failure?: string;
}

const LAYER_CHOICE_MS = 100;
const SPEAKER_REPORT_MS = 400;
const QUALITY_REPORT_MS = 1000;

const rooms = new Rooms();
const commands = createCommands(rooms);
const handshakes = new WebSocketServer({ noServer: true });

setInterval(() => {
  for (const member of rooms.members()) for (const track of member.tracks) track.chooseLayers();
}, LAYER_CHOICE_MS);
setInterval(() => {
  for (const member of rooms.members()) member.reportSpeaking();
}, SPEAKER_REPORT_MS);

setInterval(() => {
  for (const member of rooms.members()) member.reportQuality();
}, QUALITY_REPORT_MS);

// The socket can be missing if the page hung up while it was being handed over. Such an arrival is
// dropped.
process.on("message", (order: Order, socket) => {
  if (!("arrival" in order)) process.send?.(obey(order));
  else if (socket) receive(order.arrival, socket as Socket);
});
// An orderly exit would wait for the native engine.
process.on("disconnect", () => process.kill(process.pid, "SIGKILL"));

/**
 * A throw becomes `failure`, so a command that finds nobody gets an answer and does not end the
 * process. The result is not awaited.
 */
function obey({ id, name, values }: Command): Answer {
  try {
    // The channel turns an argument that was left out into null.
    const given = values.map((value) => value ?? undefined);
    return { id, value: (commands[name] as (...values: unknown[]) => unknown)(...given) };
  } catch (error) {
    return { id, failure: messageOf(error) };
  }
}

function receive({ entrant, autoSubscribe, resumes, headers }: Arrival, socket: Socket): void {
  // The WebSocket library checks the method and the headers of a handshake, so both are put on an
  // otherwise empty message.
  const request = Object.assign(new IncomingMessage(socket), { method: "GET", headers });
  handshakes.handleUpgrade(request, socket, Buffer.alloc(0), (opened) => {
    // An "error" event without a listener would be thrown and take the whole process down, with
    // everyone in its rooms.
    opened.on("error", () => opened.terminate());
    if (resumes) askToJoinAfresh(opened);
    else new PageMember(rooms, entrant, opened, autoSubscribe).join();
  });
}

/**
 * Nothing is taken up again here: no member is made, and the page is told to connect from the
 * beginning instead.
 */
function askToJoinAfresh(socket: WebSocket): void {
  const value = { reason: DisconnectReason.STATE_MISMATCH, action: LeaveRequest_Action.RECONNECT };
  socket.send(new SignalResponse({ message: { case: "leave", value } }).toBinary());
  socket.close();
}
