import { TrackSource } from "@livekit/protocol";
import { Clip } from "./Clip.ts";
import type { MediaPacket } from "./mediaPackets.ts";
import { Member } from "./Member.ts";
import type { Rooms } from "./Room.ts";
import { Track } from "./Track.ts";

export interface PlayedPart {
  identity: string;
  name: string;
  /** The clip that is its camera. */
  portrait: string;
  microphone: boolean;
  camera: boolean;
  screen: boolean;
}

// At once the voice would howl through loudspeakers; a little later it is a sound check.
const ECHO_DELAY_MS = 1500;

/** A member without a page. Clips are its camera and its screen, and its voice is that of a page, sent back. */
export class PlayedMember extends Member {
  readonly #voice = new Track(this, "opus", { source: TrackSource.MICROPHONE });
  readonly #clips = new Map<TrackSource, Clip>();
  #heard: Track | undefined;
  #spoken: Track | undefined;
  #sequence = 0;

  constructor(rooms: Rooms, room: string, { identity, name }: PlayedPart) {
    const permissions = { canPublish: true, canSubscribe: true, canPublishData: false };
    super(rooms, { room, identity, name, metadata: "", permissions });
    this.enter();
    this.publish(this.#voice);
  }

  perform({ portrait, microphone, camera, screen }: PlayedPart): void {
    this.#voice.info.muted = !microphone;
    this.#show(TrackSource.CAMERA, portrait, camera);
    this.#show(TrackSource.SCREEN_SHARE, "slide.ivf", screen);
    this.announce();
  }

  send(): void {}

  sendData(): void {}

  notice(track: Track): void {
    if (this.#heard || track.info.source !== TrackSource.MICROPHONE || track.owner instanceof PlayedMember) return;
    this.#heard = track;
    const write = (_layer: number, packet: MediaPacket) => setTimeout(() => this.#repeat(track, packet), ECHO_DELAY_MS);
    track.outlets.set(this, { write });
  }

  unsubscribe(track: Track): void {
    track.outlets.delete(this);
    this.#heard = undefined;
    for (const other of this.tracksOfOthers()) this.notice(other);
  }

  override leave(): void {
    for (const clip of this.#clips.values()) clip.stop();
    super.leave();
  }

  #show(source: TrackSource, fileName: string, isShown: boolean): void {
    const shown = this.#clips.get(source);
    if (isShown && !shown) {
      const clip = new Clip(this, source, fileName);
      this.#clips.set(source, clip);
      this.publish(clip.track);
    } else if (!isShown && shown) {
      shown.stop();
      this.#clips.delete(source);
      this.unpublish(shown.track);
    }
  }

  #repeat(source: Track, packet: MediaPacket): void {
    const speaker = this.#voice.info.muted ? undefined : source;
    // Another microphone has another clock.
    if (speaker !== this.#spoken) for (const outlet of this.#voice.outlets.values()) outlet.current = undefined;
    this.#spoken = speaker;
    // Numbers of its own, since a pause of the speaker must not look like loss.
    if (speaker) this.#voice.write(0, { ...packet, sequence: ++this.#sequence });
  }
}
