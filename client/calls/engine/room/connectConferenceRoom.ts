import { ConnectionError, ConnectionErrorReason, type Room, type RoomConnectOptions, RoomEvent } from "livekit-client";

const CONFERENCE_SIGNAL_TIMEOUT_MS = 5000;

/** Gives up early when signalling does not come up. A connect that lost the race runs on until the room is torn down. */
export async function connectConferenceRoom(
  room: Room,
  address: string,
  token: string,
  options: RoomConnectOptions,
  signal: AbortSignal,
): Promise<void> {
  const viewClosed = () => ConnectionError.cancelled("Call view closed");
  if (signal.aborted) throw viewClosed();

  const { promise: givenUp, reject } = Promise.withResolvers<never>();
  const timer = setTimeout(
    () => reject(ConnectionError.timeout("Call signaling did not become ready")),
    CONFERENCE_SIGNAL_TIMEOUT_MS,
  );
  const stopTimer = () => clearTimeout(timer);
  const cancel = () => reject(viewClosed());
  room.on(RoomEvent.SignalConnected, stopTimer);
  signal.addEventListener("abort", cancel);
  try {
    await Promise.race([
      room.connect(address, token, { ...options, websocketTimeout: CONFERENCE_SIGNAL_TIMEOUT_MS }),
      givenUp,
    ]);
  } finally {
    stopTimer();
    room.off(RoomEvent.SignalConnected, stopTimer);
    signal.removeEventListener("abort", cancel);
  }
}

export function isSignalTimeoutError(error: unknown): boolean {
  if (!(error instanceof ConnectionError)) return false;
  const { Cancelled, Timeout, WebSocket, ServerUnreachable } = ConnectionErrorReason;
  if (error.reason === Cancelled) return /timed out.*signal|signal.*timed out/i.test(error.message);
  return [Timeout, WebSocket, ServerUnreachable].includes(error.reason);
}
