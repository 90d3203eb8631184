// Knows nothing of the media library, so that leaving and signing out need not load it.

interface Releasable {
  release(): void;
}

/** The page's engines that a view holds or that are parked, by call key. */
export const openCallRooms = new Map<string, Releasable>();

export function callKeyOf(callId: string, userId: string, deviceId: string): string {
  return `${callId}:${userId}:${deviceId}`;
}

/** Leaves the media room at once, without waiting for the server to confirm the leave. */
export function releaseParkedCallRoom(callId: string, userId: string, deviceId: string): void {
  openCallRooms.get(callKeyOf(callId, userId, deviceId))?.release();
}

/** When the session ends, nothing may stay on air, not even for the seconds of parking. */
export function releaseAllCallRooms(): void {
  for (const engine of openCallRooms.values()) engine.release();
}
