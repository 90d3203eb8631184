import { LocalAudioTrack, LocalVideoTrack, Room, type RoomOptions, type Track } from "livekit-client";

/** Every object of the media library is made here, so that tests can put scripted ones in their place. */
export const mediaClient = {
  createRoom: (options?: RoomOptions): Room => new Room(options),

  /** The library never recaptures a track that it was given. */
  wrapAudioTrack(capture: MediaStreamTrack, source: Track.Source, constraints?: MediaTrackConstraints) {
    return Object.assign(new LocalAudioTrack(capture, constraints, true), { source }) as LocalAudioTrack;
  },

  wrapVideoTrack(capture: MediaStreamTrack, source: Track.Source) {
    return Object.assign(new LocalVideoTrack(capture, undefined, true), { source }) as LocalVideoTrack;
  },
};
