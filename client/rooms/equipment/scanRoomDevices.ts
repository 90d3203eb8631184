import { roomBridgeRequest } from "../app/roomHost.ts";

/** A browser names the devices only to a page that has been allowed to use them, so each kind is opened for a moment. */
export async function scanRoomDevices(approvalId: string): Promise<MediaDeviceInfo[]> {
  try {
    await roomBridgeRequest("preview", { approvalId });
    await openBriefly({ audio: true });
    // A room may have no camera of its own.
    await openBriefly({ video: true }).catch(() => undefined);
    return await navigator.mediaDevices.enumerateDevices();
  } finally {
    await roomBridgeRequest("stop-preview").catch(() => undefined);
  }
}

async function openBriefly(kind: MediaStreamConstraints): Promise<void> {
  const stream = await navigator.mediaDevices.getUserMedia(kind);
  for (const track of stream.getTracks()) track.stop();
}
