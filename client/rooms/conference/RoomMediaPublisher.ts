import { type Room, Track } from "livekit-client";
import type { RoomMediaStatus, RoomObservation } from "../../../shared/rooms/roomBridge.ts";
import type { PublicRoomConfig, PublicRoomSource } from "../../../shared/rooms/roomConfig.ts";
import type { RoomParticipant } from "../../../shared/rooms/roomRecords.ts";
import { mediaClient } from "../../calls/engine/room/mediaClient.ts";
import { cameraErrorCode } from "../app/roomErrorTexts.ts";
import { captureRoomMicrophone, captureUsbCamera } from "./captureDevices.ts";
import { receiveRtspCamera } from "./receiveRtspCamera.ts";
import { RoomAudioDelayProcessor } from "./RoomAudioDelayProcessor.ts";
import { type OpenedTrack, SentTrack } from "./SentTrack.ts";

/** Sends to the meeting what the room's participation allows, and tells what is really sent. */
export class RoomMediaPublisher {
  readonly microphone: SentTrack;
  readonly camera: SentTrack;
  readonly #room: Room;
  readonly #report: () => void;
  #audio: AudioContext | undefined;
  #delay: RoomAudioDelayProcessor | undefined;
  #delayMs = 0;
  /** The host's number for the network camera that is being sent. */
  #cameraGeneration: number | undefined;

  /** `report` is called whenever what is sent has changed. */
  constructor(room: Room, report: () => void) {
    this.#room = room;
    this.#report = report;
    this.microphone = new SentTrack({ room, codeOf: () => "microphone_unavailable", onChange: report });
    this.camera = new SentTrack({
      room,
      codeOf: (error) => cameraErrorCode(error) || "camera_media_failed",
      onChange: report,
    });
  }

  /** What is turned off has ended when this returns. `restartCamera` also tries a camera again that has failed. */
  async apply(participant: RoomParticipant, config: PublicRoomConfig, restartCamera = false): Promise<void> {
    const { selectedCamera, microphoneId } = config;
    const source = config.sources.find(({ id }) => id === selectedCamera);
    this.#delayMs = source?.kind === "rtsp" ? source.audioDelayMs : 0;
    this.#delay?.setDelay(this.#delayMs);
    const { microphone, camera } = this;
    const changes = [
      participant.microphone_enabled
        ? microphone.send(
            `microphone:${microphoneId}`,
            (signal) => this.#openMicrophone(microphoneId, signal),
            microphone.isIdle,
          )
        : microphone.stop(),
      participant.camera_enabled
        ? camera.send(selectedCamera, (signal) => this.#openCamera(source, signal), restartCamera)
        : camera.stop(),
    ];
    // The host ends a page that seems to go on sending what was turned off, and the changes may take long.
    this.#report();
    await Promise.all(changes);
    this.#report();
  }

  /** Ends what the participation no longer allows. Nothing begins. */
  restrict({ microphone_enabled, camera_enabled }: RoomParticipant): void {
    if (!microphone_enabled) void this.microphone.stop();
    if (!camera_enabled) void this.camera.stop();
    this.#report();
  }

  /** What the host has learned about a network camera. */
  hearCamera({ generation, status }: RoomMediaStatus): void {
    const isMeant = status.startsWith("camera_") && generation === this.#cameraGeneration;
    if (isMeant && this.camera.isLive) this.camera.fail(status);
  }

  observe(): Omit<RoomObservation, "connected"> {
    return {
      microphone: this.microphone.isLive,
      camera: this.camera.isLive,
      health_code: this.microphone.failure || this.camera.failure || "ok",
    };
  }

  /** Nothing is captured any more when this returns. */
  close(): void {
    const ends = [this.microphone.stop(), this.camera.stop()];
    for (const { track } of this.#room.localParticipant.trackPublications.values()) track?.stop();
    void this.#room.disconnect(true);
    void Promise.all(ends).then(() => this.#audio?.close());
  }

  async #openMicrophone(deviceId: string, signal: AbortSignal): Promise<OpenedTrack> {
    const capture = await captureRoomMicrophone(deviceId, signal);
    this.#audio ??= new AudioContext();
    void this.#audio.resume();
    const delay = (this.#delay = new RoomAudioDelayProcessor(this.#audio, capture, this.#delayMs));
    signal.addEventListener("abort", () => delay.end());
    return {
      capture,
      track: mediaClient.wrapAudioTrack(delay.track, Track.Source.Microphone),
      options: { source: Track.Source.Microphone, name: "room-microphone" },
    };
  }

  async #openCamera(source: PublicRoomSource | undefined, signal: AbortSignal): Promise<OpenedTrack> {
    if (!source) throw new Error("camera_configuration");
    const options = { source: Track.Source.Camera, name: source.name, simulcast: true };
    const wrap = (capture: MediaStreamTrack) => mediaClient.wrapVideoTrack(capture, Track.Source.Camera);
    if (source.kind === "usb") {
      const capture = await captureUsbCamera(source.deviceId ?? "", signal);
      return { capture, track: wrap(capture), options };
    }
    const { track: capture, generation } = await receiveRtspCamera(source.id, signal);
    this.#cameraGeneration = generation;
    // What such a camera sends itself.
    return { capture, track: wrap(capture), options: { ...options, videoCodec: "h264" } };
  }
}
