/*
 * Follows shared screens through the stages published, subscribed, decoded and rendered. Room
 * events, ticks and shown frames all lead to reconcile, which rebuilds the map of screens from the
 * room. A stage is recorded when it is first reached, and a new media track or a reset starts the
 * count afresh.
 */
import { type RemoteTrackPublication, type Room, Track, type TrackPublication } from "livekit-client";
import { type Listed, PUBLICATION_ID_PATTERN, type RecordEvent } from "./diagnosticsRecords.ts";
import type { TrackProgress } from "./statistics/playbackProbe.ts";

type ScreenStage = Listed<"screen_stage">;

interface Screen {
  publication: TrackPublication;
  /** The same publication, when it is somebody else's. */
  remote?: RemoteTrackPublication;
  mediaTrack: MediaStreamTrack | undefined;
  reached: Set<ScreenStage>;
}

const MAX_SCREENS = 32;
/**
 * The epoch stops growing here, so later resets share the last number.
 */
const MAX_EPOCH = 10_000;

/** Records how far each shared screen gets on its way to the eye: every stage once for each media track. */
export class ScreenStages {
  readonly #room: Room;
  readonly #record: RecordEvent;
  #screens = new Map<string, Screen>();
  #epoch = 0;

  constructor(room: Room, record: RecordEvent) {
    this.#room = room;
    this.#record = record;
  }

  readonly reconcile = (): void => {
    const { localParticipant, remoteParticipants } = this.#room;
    const own = [...localParticipant.trackPublications.values()].filter(isScreen);
    const others = [...remoteParticipants.values()].flatMap(({ trackPublications }) =>
      [...trackPublications.values()].filter(isScreen),
    );
    const known = this.#screens;
    // A new map, not a cleared one: unpublished screens fall out, and lookForDecoded still holds
    // the former map to compare with.
    this.#screens = new Map();
    // Own screens come first, so they are the last to be cut by the limit.
    for (const publication of [...own, ...others].slice(0, MAX_SCREENS)) {
      if (!PUBLICATION_ID_PATTERN.test(publication.trackSid)) continue;
      const mediaTrack = publication.track?.mediaStreamTrack;
      const held = known.get(publication.trackSid);
      // Reached stages survive only while the media track is the same. A publication seen first
      // without a track is thus recorded as published again when it gets one.
      const reached = held && held.mediaTrack === mediaTrack ? held.reached : new Set<ScreenStage>();
      // Stays undefined for an own screen, which therefore never counts as subscribed or decoded.
      const screen = { publication, remote: others.find((other) => other === publication), mediaTrack, reached };
      this.#screens.set(publication.trackSid, screen);
      this.#reach(screen, "published");
      if (screen.remote?.isSubscribed && mediaTrack) this.#reach(screen, "subscribed");
    }
  };

  /** After a reconnection every screen must make its way again. */
  reset(): void {
    this.#epoch = Math.min(this.#epoch + 1, MAX_EPOCH);
    this.#screens.clear();
  }

  lookForDecoded(progress: TrackProgress): void {
    const before = this.#screens;
    this.reconcile();
    for (const [id, screen] of this.#screens) {
      // Frames from before a reset say nothing about the new epoch.
      if (before.has(id) && screen.remote && progress(screen.remote, "framesDecoded")) this.#reach(screen, "decoded");
    }
  }

  rendered(mediaTrack: MediaStreamTrack, publicationId?: string): void {
    // This is called for every frame, and only the first is news.
    const held = this.#screens.get(publicationId ?? "");
    if (held?.mediaTrack === mediaTrack && held.reached.has("rendered")) return;
    this.reconcile();
    for (const [id, screen] of this.#screens) {
      // Without a publication id, the media track alone decides.
      const isShown = screen.mediaTrack === mediaTrack && (!publicationId || id === publicationId);
      // A muted screen is passed over, and a later frame can still count.
      if (isShown && !screen.publication.isMuted) this.#reach(screen, "rendered");
    }
  }

  #reach({ publication, reached }: Screen, stage: ScreenStage): void {
    if (reached.has(stage)) return;
    reached.add(stage);
    this.#record({
      event_type: "screen_stage",
      screen_stage: stage,
      publication_id: publication.trackSid,
      screen_epoch: this.#epoch,
    });
  }
}

function isScreen({ source }: TrackPublication): boolean {
  return source === Track.Source.ScreenShare;
}
