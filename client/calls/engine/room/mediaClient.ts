import { LocalAudioTrack, LocalVideoTrack, Room, type RoomOptions, type Track } from "livekit-client";
import { endReadingClosedSockets } from "./closedSockets.ts";

// With the registry, the listener for changed devices would keep every room in memory.
Room.cleanupRegistry = false;

/** Every object of the media library is made here, so that tests can put scripted ones in their place. */
export const mediaClient = {
  createRoom(options?: RoomOptions): Room {
    const room = new Room(options);
    endReadingClosedSockets(room);
    return room;
  },

  /** The library never recaptures a track that it was given. */
  wrapAudioTrack(capture: MediaStreamTrack, source: Track.Source, constraints?: MediaTrackConstraints) {
    return Object.assign(new LocalAudioTrack(capture, constraints, true), { source }) as LocalAudioTrack;
  },

  wrapVideoTrack(capture: MediaStreamTrack, source: Track.Source) {
    const track = Object.assign(new LocalVideoTrack(capture, undefined, true), { source }) as LocalVideoTrack;
    const choose = track.setPublishingCodecs.bind(track);
    // A sender refuses a change that meets another, such as one of its size. The library would leave it at that.
    track.setPublishingCodecs = (codecs) => choose(codecs).catch(() => choose(codecs));
    return track;
  },
};
