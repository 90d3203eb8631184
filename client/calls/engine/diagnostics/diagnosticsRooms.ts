// The running sessions, for those who have news for them and hold none. Views may import it: it loads no library.
import type { Room } from "livekit-client";
import { classifyCallError } from "./classifyCallError.ts";
import type { UnnumberedEvent } from "./diagnosticsRecords.ts";

interface RunningSession {
  event(event: UnnumberedEvent): void;
  screenFrame(mediaTrack: MediaStreamTrack, publicationId?: string): void;
  socketClosed(code: number): void;
}

export const diagnosticsRooms = new Map<Room, RunningSession>();

/** A frame of a shared screen has been shown to the user. */
export function reportScreenFrame(mediaTrack: MediaStreamTrack, publicationId?: string): void {
  for (const session of diagnosticsRooms.values()) session.screenFrame(mediaTrack, publicationId);
}

/** For what happens in a call outside its media. A room without diagnostics records nothing. */
export function recordCallDiagnosticEvent(room: Room | null, event: UnnumberedEvent): void {
  if (room) diagnosticsRooms.get(room)?.event(event);
}

/** A microphone or camera that did not get into the room. Its error may be one in words for the user, with a cause. */
export function recordPublishFailure(room: Room, error: unknown): void {
  const cause = error instanceof Error ? (error.cause ?? error) : error;
  recordCallDiagnosticEvent(room, { event_type: "publish_failed", reason: classifyCallError(cause) });
}
