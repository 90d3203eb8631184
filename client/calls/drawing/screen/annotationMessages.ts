import { type Room, RoomEvent, Track } from "livekit-client";
import { isRecord } from "../../../../shared/untrusted.ts";
import type { RoomRun } from "../../engine/room/RoomRun.ts";
import type { DrawingAction } from "../drawingReducer.ts";
import type { DrawingMark, DrawingPoint } from "../markRules.ts";

/** What is said about one set of marks. Its presenter names it anew with each new set. */
export type ScreenAnnotationMessage =
  | { type: "hello"; request: string; epoch: string; revision: number }
  | { type: "current"; request: string; epoch: string; revision: number }
  | SnapshotChunk
  | { type: "command"; epoch: string; id: string; action: DrawingAction }
  | { type: "rejected"; epoch: string }
  | { type: "pointer"; epoch: string; point: DrawingPoint }
  | { type: "preview"; epoch: string; mark: DrawingMark };

/** One mark of a set, or none of an empty one, so that no message grows large. */
export interface SnapshotChunk {
  type: "snapshot";
  epoch: string;
  revision: number;
  /** Of the "hello" that it answers. */
  request?: string;
  allow: boolean;
  total: number;
  index: number;
  marks: DrawingMark[];
}

/** The fields of a message, none of them checked. */
export type HeardMessage = Readonly<Record<string, unknown>>;

export interface SendOptions {
  /** Everybody without one. */
  to?: string;
  mayBeLost?: boolean;
}

const VERSION = 1;
const MAX_MESSAGE_BYTES = 15_000;
const SCREEN_ANNOTATIONS_TOPIC = "velmo.screen-annotations.v1";

export function screenPublication(room: Room, presenter: string) {
  const { localParticipant, remoteParticipants } = room;
  const participant = localParticipant.identity === presenter ? localParticipant : remoteParticipants.get(presenter);
  return participant?.getTrackPublication(Track.Source.ScreenShare);
}

export function sendAnnotation(room: Room, source: string, message: ScreenAnnotationMessage, options?: SendOptions) {
  return sendToRoom(room, SCREEN_ANNOTATIONS_TOPIC, { v: VERSION, source, ...message }, options);
}

/** What a participant says about the marks on this screen. Anything else is nothing to us. */
export function readAnnotation(source: string, message: unknown): HeardMessage | undefined {
  return isRecord(message) && message.v === VERSION && message.source === source ? message : undefined;
}

export function hearAnnotations(run: RoomRun, hear: (sender: string, message: unknown) => void): void {
  hearRoom(run, SCREEN_ANNOTATIONS_TOPIC, hear);
}

export async function sendToRoom(room: Room, topic: string, message: object, { to, mayBeLost }: SendOptions = {}) {
  await room.localParticipant.publishData(new TextEncoder().encode(JSON.stringify(message)), {
    topic,
    reliable: !mayBeLost,
    destinationIdentities: to === undefined ? undefined : [to],
  });
}

/** Hears what those who are in the room say, and nothing that is too long or no JSON. */
export function hearRoom(run: RoomRun, topic: string, hear: (sender: string, message: unknown) => void): void {
  run.on(RoomEvent.DataReceived, (payload, sender, _kind, heardTopic) => {
    if (heardTopic !== topic || !sender || payload.length > MAX_MESSAGE_BYTES) return;
    if (!run.room.remoteParticipants.has(sender.identity)) return;
    let message: unknown;
    try {
      message = JSON.parse(new TextDecoder("utf-8", { fatal: true }).decode(payload));
    } catch {
      return;
    }
    hear(sender.identity, message);
  });
}
