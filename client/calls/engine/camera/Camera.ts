import { type Room, RoomEvent } from "livekit-client";
import { recordPublishFailure } from "../diagnostics/diagnosticsRooms.ts";
import { type BackgroundEffectOptions, backgroundEffectOptions } from "../effects/effectRules.ts";
import { getMicrophoneState } from "../microphone/microphoneState.ts";
import { localCameraTrack } from "../participants/videoTracks.ts";
import type { CameraFields, ResumeMediaRequest } from "../room/CallRoomHandle.ts";
import type { EngineHost, EnginePart } from "../room/EnginePart.ts";
import { Reaction } from "../room/Reaction.ts";
import type { RoomRun } from "../room/RoomRun.ts";
import { isRoomConnected } from "../room/roomState.ts";
import { CameraRun } from "./CameraRun.ts";
import { CAMERA_LOST, cameraErrorText, PICTURE_FAILED } from "./cameraTexts.ts";
import { LocalPreview } from "./LocalPreview.ts";

/** A camera that ends again this soon after it was opened anew stays off. */
const REOPEN_PAUSE_MS = 10_000;
const OFF = { cameraMuted: true, videoEnabled: false };

/** Keeps the room's camera as the user wants it. The wish outlives a room, so the camera returns after a reconnect. */
export class Camera implements EnginePart {
  readonly #host: EngineHost;
  readonly #microphone: { readonly isPending: boolean };
  readonly #preview = new LocalPreview();
  #record = new Reaction();
  #run: CameraRun | null = null;
  #wanted = false;
  /** The last choice made on this device. Until the record has said the same, one that differs is an old one. */
  #choice: { enabled: boolean; confirmed: boolean } | null = null;
  #reopenedAt = -Infinity;

  constructor(host: EngineHost, microphone: { readonly isPending: boolean }) {
    this.#host = host;
    this.#microphone = microphone;
  }

  fields(): CameraFields {
    const track = this.#run?.track ?? null;
    const { roomState } = this.#host;
    // Also while the room connects: the camera is about to come on, and the user can still prevent it.
    const isOpening = !track && this.#wanted && roomState !== "idle" && roomState !== "failed";
    return {
      localVideoRef: this.#preview.ref,
      localHasVideo: track !== null,
      localVideoTrack: track,
      selfVideoEnabled: track !== null,
      pendingVideoEnabled: isOpening ? true : null,
      setVideoEnabled: this.#setVideoEnabled,
    };
  }

  sync(): void {
    this.#followRecord();
    this.#applyCameraState();
    this.#preview.show(this.#run?.track ?? null);
  }

  roomCreated(run: RoomRun): void {
    for (const event of [RoomEvent.LocalTrackUnpublished, RoomEvent.TrackMuted] as const)
      run.on(event, () => this.#host.changed());
  }

  /** The record may tell of an earlier room. */
  roomConnected(): void {
    if (!this.#wanted && isOnByRecord(this.#host)) this.#host.report(OFF);
  }

  resume({ videoEnabled }: ResumeMediaRequest): void {
    if (videoEnabled) this.#decide(true);
  }

  roomLost(): void {
    this.#stop();
  }

  roomClosing(): void {
    this.#stop();
  }

  left(): void {
    this.#wanted = false;
    this.#choice = null;
    this.#record = new Reaction();
    this.#stop();
  }

  readonly #setVideoEnabled = (enabled: boolean): void => {
    this.#host.dismissResume();
    this.#host.clearError();
    this.#decide(enabled);
  };

  #decide(enabled: boolean): void {
    this.#wanted = enabled;
    this.#choice = { enabled, confirmed: false };
    if (!enabled) this.#stop();
    this.#host.report({ cameraMuted: !enabled, videoEnabled: enabled });
    this.#host.changed();
  }

  /** A direct call follows its record. In a conference the camera comes on only when asked for. */
  #followRecord(): void {
    const { facts, input } = this.#host;
    const isOn = facts.selfParticipant ? isOnByRecord(this.#host) : input.call.kind === "video";
    this.#record.to([isOn], () => {
      const choice = this.#choice;
      // What the user has turned off, only the user turns on.
      if (facts.conference || input.call.presentation_only || choice?.enabled === false) return;
      if (choice && !choice.confirmed) choice.confirmed = isOn;
      // The reply to a microphone change may be older than the camera's state.
      else if (!this.#run || !this.#microphone.isPending) this.#wanted = isOn;
    });
  }

  #applyCameraState(): void {
    const { joined, facts, input, room, roomState } = this.#host;
    const effect = backgroundEffectOptions(input);
    const run = this.#run;
    if (!this.#wanted || !joined || !room || !facts.usesMediaRoom) return this.#stop();
    if (!run) {
      if (roomState === "connected" && isRoomConnected(room)) this.#start(room, effect);
    } else if (run.hasEffect !== (effect !== null)) {
      // Giving a running track a processor would send the room while the model loads.
      this.#stop();
    } else if (run.track && isRoomConnected(room) && localCameraTrack(room) !== run.track) {
      // Muted or dropped by the server. While it reconnects, the library takes tracks out and puts them back itself.
      this.#giveUp(CAMERA_LOST);
    } else if (effect) {
      run.switchEffect(effect);
    }
  }

  #start(room: Room, effect: BackgroundEffectOptions | null): void {
    const host = this.#host;
    host.clearError("camera");
    this.#run = new CameraRun(room, effect, {
      published: () => host.changed(),
      failed: (error) => {
        console.warn("[call] the camera failed", error);
        recordPublishFailure(room, error);
        // It comes on when the room is back.
        if (!isRoomConnected(room)) return this.#stop();
        this.#giveUp(cameraErrorText(error, host.facts.conference));
      },
      captureEnded: () => this.#reopen(),
      pictureFailed: () => host.showError("camera", PICTURE_FAILED),
    });
    this.#run.start(getMicrophoneState(room).tail);
    host.changed();
  }

  /** Another camera may be there, such as the built-in one after a cable was pulled. */
  #reopen(): void {
    if (Date.now() - this.#reopenedAt < REOPEN_PAUSE_MS) return this.#giveUp(CAMERA_LOST);
    this.#reopenedAt = Date.now();
    this.#stop();
  }

  #giveUp(message: string): void {
    this.#decide(false);
    this.#host.showError("camera", message);
  }

  /** While the camera is wanted, the next `sync` opens it again. */
  #stop(): void {
    if (!this.#run) return;
    this.#run.stop();
    this.#run = null;
    this.#preview.show(null);
    this.#host.changed();
  }
}

function isOnByRecord({ facts }: EngineHost): boolean {
  return facts.selfParticipant?.video_enabled === true && !facts.selfParticipant.camera_muted;
}
