// What a page really captures and really receives, whatever its screen says.
import type { Page } from "playwright";
import { externalMediaFromEnvironment } from "../../platform/media/externalMedia.ts";

export type CaptureSource = "microphone" | "camera" | "screen";

export interface CapturedTrack {
  source: CaptureSource;
  state: "live" | "disabled" | "ended";
}

export interface ArrivingMedia {
  /** Whether anything but silence is played. */
  sound: boolean;
  /** How many video elements show a moving picture of someone else. */
  pictures: number;
}

interface MediaWatch {
  captured: Map<MediaStreamTrack, CaptureSource>;
  connections: Set<RTCPeerConnection>;
}

type WatchedWindow = Window & { mediaWatch?: MediaWatch };

/** The fake microphone beeps once a second. */
const LOOK_MS = 1500;
const ARRIVAL_WAIT_MS = 40_000;

/** Then the media server cannot be controlled, and nobody without a page has a picture or a voice. */
export const usesExternalMedia = externalMediaFromEnvironment() !== undefined;

/** Call it before the page captures anything. It holds for the page's later documents too. */
export async function watchMedia(page: Page): Promise<void> {
  await page.addInitScript(installWatch);
  await page.evaluate(installWatch);
}

/** Every track that the document has captured, and every clone of one. */
export function capturedTracks(page: Page): Promise<CapturedTrack[]> {
  return page.evaluate(() => {
    const { mediaWatch } = window as WatchedWindow;
    if (!mediaWatch) throw new Error("This page's media is not watched");
    return Array.from(mediaWatch.captured, ([{ readyState, enabled }, source]): CapturedTrack => {
      return { source, state: readyState === "live" && !enabled ? "disabled" : readyState };
    });
  });
}

/** What is being heard or seen of this person just now, in alphabetical order. */
export async function liveCaptures(page: Page): Promise<CaptureSource[]> {
  const live = (await capturedTracks(page)).filter(({ state }) => state === "live");
  return [...new Set(live.map(({ source }) => source))].sort();
}

function arrivingMedia(page: Page): Promise<ArrivingMedia> {
  return page.evaluate(lookAtArrivals, LOOK_MS);
}

/** Waits for it. Screens and benchmarks may use it too: it needs no test runner. */
export async function expectMedia(page: Page, expected: Partial<ArrivingMedia>): Promise<void> {
  const deadline = performance.now() + ARRIVAL_WAIT_MS;
  for (;;) {
    const arriving = await arrivingMedia(page);
    const { sound = arriving.sound, pictures = arriving.pictures } = expected;
    if (arriving.sound === sound && arriving.pictures === pictures) return;
    if (performance.now() > deadline) {
      throw new Error(`Expected ${JSON.stringify(expected)} to arrive, but it is ${JSON.stringify(arriving)}`);
    }
  }
}

function installWatch(): void {
  const own = window as WatchedWindow;
  if (own.mediaWatch || !navigator.mediaDevices) return;
  // A frame of the page's own origin may capture for it.
  const outer = frameElement ? (parent as WatchedWindow).mediaWatch : undefined;
  const { captured, connections }: MediaWatch = (own.mediaWatch = outer ?? {
    captured: new Map(),
    connections: new Set(),
  });

  for (const method of ["getUserMedia", "getDisplayMedia"] as const) {
    const capture = navigator.mediaDevices[method].bind(navigator.mediaDevices);
    navigator.mediaDevices[method] = async (constraints) => {
      const stream = await capture(constraints);
      for (const track of stream.getTracks()) {
        const device = track.kind === "audio" ? "microphone" : "camera";
        captured.set(track, method === "getDisplayMedia" ? "screen" : device);
      }
      return stream;
    };
  }

  const { clone } = MediaStreamTrack.prototype;
  MediaStreamTrack.prototype.clone = function (this: MediaStreamTrack) {
    const [copy, source] = [clone.call(this), captured.get(this)];
    if (source) captured.set(copy, source);
    return copy;
  };

  const { setRemoteDescription } = RTCPeerConnection.prototype;
  RTCPeerConnection.prototype.setRemoteDescription = function (this: RTCPeerConnection, ...values: unknown[]) {
    connections.add(this);
    return Reflect.apply(setRemoteDescription, this, values) as Promise<void>;
  };
}

async function lookAtArrivals(milliseconds: number): Promise<ArrivingMedia> {
  const { mediaWatch } = window as WatchedWindow;
  if (!mediaWatch) throw new Error("This page's media is not watched");
  const open = [...mediaWatch.connections].filter(({ connectionState }) => connectionState === "connected");
  const receivers = open.flatMap((connection) => connection.getReceivers());
  const videos = [...document.querySelectorAll("video")].filter((video) => {
    const tracks: MediaStreamTrack[] = video.srcObject instanceof MediaStream ? video.srcObject.getVideoTracks() : [];
    return video.checkVisibility() && receivers.some(({ track }) => tracks.includes(track));
  });

  // The energy is that of what was played out, so a track that no element plays has none.
  async function energyOf(receiver: RTCRtpReceiver): Promise<number> {
    const rows = [...(await receiver.getStats()).values()] as RTCInboundRtpStreamStats[];
    return rows.find(({ type }) => type === "inbound-rtp")?.totalAudioEnergy ?? 0;
  }
  const count = async () => ({
    energies: await Promise.all(receivers.filter(({ track }) => track.kind === "audio").map(energyOf)),
    frames: videos.map((video) => video.getVideoPlaybackQuality().totalVideoFrames),
  });

  const before = await count();
  await new Promise((resolve) => setTimeout(resolve, milliseconds));
  const after = await count();
  return {
    sound: after.energies.some((energy, index) => energy - (before.energies[index] ?? 0) > 1e-5),
    pictures: after.frames.filter((frames, index) => frames - (before.frames[index] ?? 0) > 1).length,
  };
}
