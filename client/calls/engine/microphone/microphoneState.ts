import { type LocalTrack, type LocalTrackPublication, type Room, Track, TrackEvent } from "livekit-client";
import { abortError } from "../room/roomErrors.ts";
import { isDisconnected } from "../room/roomState.ts";

/** The microphone of one room. */
export interface MicrophoneState {
  /** An operation is current while this is the number it took. */
  revision: number;
  /** Whether the microphone should be live. */
  enabled: boolean;
  /** Enabling operations run one after another. Never rejects. */
  tail: Promise<void>;
  /** Captured, but not yet confirmed live. */
  pendingTrack: LocalTrack | null;
  unmutingRevision: number | null;
  tracks: Set<LocalTrack>;
  onCaptureStateChanged: (() => void) | null;
  /** Set for as long as an operation runs. */
  cancelPending: ((reason: unknown) => void) | null;
}

export const OPERATION_SUPERSEDED = "Microphone operation superseded";
const CAPTURE_EVENTS = ["mute", "unmute", "ended"];

const states = new WeakMap<Room, MicrophoneState>();
const guardedTracks = new WeakSet<LocalTrack>();

export function getMicrophoneState(room: Room): MicrophoneState {
  const state = states.get(room) ?? {
    revision: 0,
    enabled: room.localParticipant.isMicrophoneEnabled,
    tail: Promise.resolve(),
    pendingTrack: null,
    unmutingRevision: null,
    tracks: new Set(),
    onCaptureStateChanged: null,
    cancelPending: null,
  };
  states.set(room, state);
  for (const { track } of microphonePublications(room)) if (track) guardMicrophoneTrack(room, state, track);
  return state;
}

export function microphonePublications(room: Room): LocalTrackPublication[] {
  const audio = [...room.localParticipant.audioTrackPublications.values()];
  return audio.filter(({ source }) => source !== Track.Source.ScreenShareAudio);
}

export function isCapturing({ mediaStreamTrack }: LocalTrack): boolean {
  return mediaStreamTrack.readyState === "live" && !mediaStreamTrack.muted;
}

export function isMicrophoneLive(room: Room): boolean {
  return microphonePublications(room).some(
    ({ isMuted, track }) => !isMuted && track && isCapturing(track) && track.mediaStreamTrack.enabled,
  );
}

/** The library and the server can unmute a track too. Whatever the user did not ask for is undone at once. */
export function guardMicrophoneTrack(room: Room, state: MicrophoneState, track: LocalTrack): void {
  state.tracks.add(track);
  if (guardedTracks.has(track)) return;
  guardedTracks.add(track);

  const undoUnwantedUnmute = () => {
    const bySuperseded = state.unmutingRevision !== null && state.unmutingRevision !== state.revision;
    if (!state.tracks.has(track) || !state.enabled || isDisconnected(room) || bySuperseded) silence(track);
  };
  const tell = () => {
    if (state.tracks.has(track)) state.onCaptureStateChanged?.();
  };
  let capture = track.mediaStreamTrack;
  for (const event of CAPTURE_EVENTS) capture.addEventListener(event, tell);

  track.on(TrackEvent.Unmuted, undoUnwantedUnmute);
  track.on(TrackEvent.Restarted, () => {
    undoUnwantedUnmute();
    for (const event of CAPTURE_EVENTS) capture.removeEventListener(event, tell);
    capture = track.mediaStreamTrack;
    for (const event of CAPTURE_EVENTS) capture.addEventListener(event, tell);
    tell();
  });
}

/** Silent before anything is awaited. The request only tells the others. */
export function silence(track: LocalTrack): void {
  track.mediaStreamTrack.enabled = false;
  track.mute().catch((error: unknown) => console.warn("[call] announcing a mute failed", error));
}

export function discardTrack(state: MicrophoneState, track: LocalTrack): void {
  track.mediaStreamTrack.enabled = false;
  track.stop();
  state.tracks.delete(track);
  if (state.pendingTrack === track) state.pendingTrack = null;
}

export function muteMicrophoneTracks(room: Room): void {
  for (const track of getMicrophoneState(room).tracks) silence(track);
}

export function stopMicrophoneTracks(room: Room): void {
  const state = getMicrophoneState(room);
  for (const track of state.tracks) discardTrack(state, track);
}

export function enforceMicrophoneOff(room: Room): void {
  if (!getMicrophoneState(room).enabled) muteMicrophoneTracks(room);
}

export function supersedeMicrophoneOperation(room: Room, reason: unknown = abortError(OPERATION_SUPERSEDED)): void {
  const state = states.get(room);
  if (!state) return;
  state.revision++;
  state.cancelPending?.(reason);
  state.cancelPending = null;
  if (state.unmutingRevision !== null) muteMicrophoneTracks(room);
  if (state.pendingTrack) discardTrack(state, state.pendingTrack);
}

export function shutDownMicrophone(room: Room, reason?: unknown): void {
  supersedeMicrophoneOperation(room, reason);
  getMicrophoneState(room).enabled = false;
  muteMicrophoneTracks(room);
  stopMicrophoneTracks(room);
}
