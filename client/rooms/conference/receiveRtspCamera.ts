import { roomBridgeRequest } from "../app/roomHost.ts";

export interface NetworkCamera {
  track: MediaStreamTrack;
  /** Under which the host reports what becomes of the camera. */
  generation: number;
}

/**
 * The host reads the camera and sends its picture over this computer's own loopback, so this page learns neither the
 * camera's address nor its password.
 */
export async function receiveRtspCamera(
  sourceId: string,
  signal: AbortSignal,
  onGeneration: (generation: number) => void = () => {},
): Promise<NetworkCamera> {
  const operationId = crypto.randomUUID();
  const connection = new RTCPeerConnection({ iceServers: [], bundlePolicy: "max-bundle" });
  let track: MediaStreamTrack | undefined;
  let isStopped = false;
  connection.ontrack = (event) => {
    if (event.track.kind === "video") track = event.track;
  };

  function stop() {
    if (isStopped) return;
    isStopped = true;
    signal.removeEventListener("abort", stop);
    track?.stop();
    connection.close();
    // The host ends it by itself when this page goes.
    roomBridgeRequest("camera-stop", { operationId }).catch(() => undefined);
  }
  function requireWanted() {
    if (signal.aborted) throw new Error("camera_cancelled");
  }

  signal.addEventListener("abort", stop);
  try {
    requireWanted();
    const { generation, offer } = await roomBridgeRequest("camera-start", { id: sourceId, operationId });
    onGeneration(generation);
    requireWanted();
    await connection.setRemoteDescription({ type: "offer", sdp: offer });
    await connection.setLocalDescription(await connection.createAnswer());
    const sdp = keepLoopbackHostCandidates(connection.localDescription?.sdp ?? "");
    await roomBridgeRequest("camera-answer", { generation, answer: { type: "answer", sdp } });
    if (signal.aborted || !track) throw new Error("camera_media_failed");
    return { track, generation };
  } catch (error) {
    stop();
    throw error;
  }
}

/** The picture never takes a way that leaves this computer. */
export function keepLoopbackHostCandidates(sdp: string): string {
  return sdp
    .split(/\r?\n/)
    .filter((line) => !line.startsWith("a=candidate:") || isLoopbackCandidate(line.split(/\s+/)))
    .join("\r\n");
}

function isLoopbackCandidate([, , protocol, , address, , , type]: string[]): boolean {
  return protocol?.toLowerCase() === "udp" && (address === "127.0.0.1" || address === "::1") && type === "host";
}
