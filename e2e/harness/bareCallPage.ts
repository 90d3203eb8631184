// A call with nothing but the media library: it tries the media server, and is the floor of the calls' benchmarks.
import { createRequire } from "node:module";
import type * as Library from "livekit-client";
import type { Browser, Page } from "playwright";

declare global {
  /** These three exist on a bare call page only. */
  var LivekitClient: typeof Library;
  var bareRoom: Library.Room;
  /** What has happened in the room, such as "reconnected". */
  var bareRoomLog: string[];
}

export interface RoomEntry {
  url: string;
  token: string;
  codec?: "vp8" | "h264";
  autoSubscribe?: boolean;
  /** Whether the microphone and a 360p camera go on. */
  publishes?: boolean;
}

/** A page with a profile of its own, on the origin of a messenger server. Closing it closes the profile. */
export async function openBareCallPage(browser: Browser, origin: string): Promise<Page> {
  const page = await browser.newPage();
  // Any document of that origin that is not the messenger.
  await page.goto(`${origin}/.well-known/none`);
  await page.setContent("<style>video { width: 240px; height: 135px }</style>");
  await page.addScriptTag({ path: createRequire(import.meta.url).resolve("livekit-client") });
  return page;
}

/** Whatever the page receives, it plays. The element of a track has its source as `data-source`. */
export function enterRoom(page: Page, entry: RoomEntry): Promise<void> {
  return page.evaluate(async ({ url, token, codec = "h264", autoSubscribe = true, publishes = true }) => {
    const room = new LivekitClient.Room({
      adaptiveStream: true,
      dynacast: true,
      videoCaptureDefaults: { resolution: LivekitClient.VideoPresets.h360.resolution },
      publishDefaults: { videoCodec: codec, simulcast: true },
    });
    const log: string[] = [];
    const shown = new Map<Library.Track, HTMLElement>();
    Object.assign(window, { bareRoom: room, bareRoomLog: log });

    function draw(): void {
      const publications = [...room.remoteParticipants.values()].flatMap((other) => other.getTrackPublications());
      const tracks = publications.flatMap(({ track }) => track ?? []);
      for (const [track, element] of shown) if (!tracks.includes(track) && shown.delete(track)) element.remove();
      for (const track of tracks.filter((each) => !shown.has(each))) {
        const element = document.body.appendChild(track.attach());
        element.dataset.source = track.source;
        shown.set(track, element);
      }
    }

    // For up to 2 s after a reconnect the library swallows its events.
    setInterval(draw, 500);
    room
      .on("trackSubscribed", draw)
      .on("dataReceived", (_bytes, from, _kind, topic) => log.push(`${topic} from ${from?.name}`))
      .on("activeSpeakersChanged", (speakers) => log.push(...speakers.map(({ name }) => `${name} speaks`)))
      .on("reconnected", () => log.push("reconnected"))
      .on("disconnected", (reason) => log.push(`disconnected: ${LivekitClient.DisconnectReason[reason ?? 0]}`));
    const connect = () => room.connect(url, token, { autoSubscribe });
    // The messenger tries twice too: on a busy machine a media server that has just started may take too long.
    await connect().catch(connect);
    if (publishes) await room.localParticipant.enableCameraAndMicrophone();
  }, entry);
}
