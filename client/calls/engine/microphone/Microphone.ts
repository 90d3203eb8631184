import { EngineEvent, type Room, RoomEvent, Track } from "livekit-client";
import { chosenDevices } from "../devices/chosenDevices.ts";
import { DEFAULT_DEVICE_ID } from "../devices/deviceListRules.ts";
import { recordPublishFailure } from "../diagnostics/diagnosticsRooms.ts";
import { logCallStep } from "../room/callLog.ts";
import type { MicrophoneFields, ResumeMediaRequest } from "../room/CallRoomHandle.ts";
import type { EngineHost, EnginePart } from "../room/EnginePart.ts";
import { every, Reaction } from "../room/Reaction.ts";
import { errorMessageOf, errorNameOf, isAbortError, isEngineFailure, isEngineTimeout } from "../room/roomErrors.ts";
import type { RoomRun } from "../room/RoomRun.ts";
import { isRoomConnected, isDisconnected } from "../room/roomState.ts";
import { applyMicrophoneState } from "./applyMicrophoneState.ts";
import {
  enforceMicrophoneOff,
  getMicrophoneState,
  isMicrophoneLive,
  microphonePublications,
  shutDownMicrophone,
  stopMicrophoneTracks,
  supersedeMicrophoneOperation,
} from "./microphoneState.ts";

const WATCHDOG_MS = 2500;
const REPAIR_ATTEMPTS = 3;

/** Holds what the user wants apart from what the room carries, and brings the second in line with the first. */
export class Microphone implements EnginePart {
  readonly #host: EngineHost;
  readonly #wish = new Reaction();
  readonly #microphoneWatchdog = new Reaction();
  #wantsMuted: boolean;
  /** The muted value of a request that has not finished. */
  #pending: boolean | null = null;
  /** Raised by every request. What an older one finds out no longer counts. */
  #requests = 0;
  #repairs = 0;

  constructor(host: EngineHost) {
    this.#host = host;
    this.#wantsMuted = startsMuted(host);
  }

  get isPending(): boolean {
    return this.#pending !== null;
  }

  fields(): MicrophoneFields {
    const { room, roomState } = this.#host;
    const isLive = room !== null && isMicrophoneLive(room);
    // A microphone that is about to open by itself must not look muted: the user would rely on that.
    const isOpening = !isLive && !this.#wantsMuted && roomState !== "idle";
    const pending = this.#pending ?? (isOpening ? false : null);
    return {
      selfMicrophoneMuted: !isLive,
      pendingMicrophoneMuted: roomState === "failed" ? null : pending,
      setMicrophoneMuted: this.setMuted,
      selectedMicrophoneDeviceId: chosenDevices.microphone,
      setMicrophoneDevice: this.selectMicrophoneDevice,
    };
  }

  readonly setMuted = (muted: boolean): void => {
    const { room } = this.#host;
    this.#host.dismissResume();
    this.#host.clearError();
    this.#request(muted);
    if (room) {
      supersedeMicrophoneOperation(room);
      getMicrophoneState(room).enabled = !muted;
      enforceMicrophoneOff(room);
    }
    if (muted) this.#host.report({ microphoneMuted: true });
  };

  readonly selectMicrophoneDevice = (deviceId: string): void => {
    const { room } = this.#host;
    if (!room || !isRoomConnected(room)) return;
    this.#host.clearError();
    supersedeMicrophoneOperation(room);
    stopMicrophoneTracks(room);
    this.#host.report({ microphoneMuted: true });
    chosenDevices.microphone = deviceId;
    this.#request(this.#wantsMuted);
  };

  resume({ microphoneMuted }: ResumeMediaRequest): void {
    if (!microphoneMuted) this.#request(false);
  }

  sync(): void {
    const { room, roomState, joined, facts } = this.#host;
    const canOpen = room !== null && !isDisconnected(room) && (roomState === "connecting" || roomState === "connected");
    this.#wish.to([room, joined, canOpen, this.#wantsMuted, this.#requests], (signal) => {
      if (!room && this.#wantsMuted) this.#pending = null;
      if (!room || !joined || !(canOpen || this.#wantsMuted)) return;
      if (!facts.conference || this.isPending || hasEndedCapture(room)) return this.#carryOutWish(room, signal);
    });

    const connectedRoom = joined && roomState === "connected" ? room : null;
    this.#microphoneWatchdog.to([connectedRoom, this.#wantsMuted], (signal) => {
      if (connectedRoom && !this.#wantsMuted) every(WATCHDOG_MS, signal, () => this.#repair(connectedRoom, signal));
    });
  }

  roomCreated(run: RoomRun): void {
    const { room } = run;
    const state = getMicrophoneState(room);
    this.#repairs = 0;
    // A conference opens the microphone only on request, so a new room needs the user's last one again.
    if (this.#host.facts.conference && !this.#wantsMuted) this.#request(false);

    state.onCaptureStateChanged = () => {
      if (!run.isCurrent) return;
      this.#host.changed();
      if (!this.isPending && state.unmutingRevision === null) this.#reportLive(room);
    };
    // Not a fault to repair: whoever runs the meeting wants silence, and only the user may end that.
    room.engine.on(EngineEvent.RemoteMute, (sid, muted) => {
      // Whoever is silent already is muted along with everybody else, and has nothing to learn from that.
      if (!muted || this.#wantsMuted || !run.isCurrent) return;
      if (!microphonePublications(room).some(({ trackSid }) => trackSid === sid)) return;
      this.setMuted(true);
      this.#host.showError("microphone", "Вам выключили микрофон. Чтобы вас снова слышали, включите его.");
    });
    run.on(RoomEvent.ConnectionStateChanged, () => {
      if (isDisconnected(room)) shutDownMicrophone(room);
      // Opening has given up waiting for the room.
      const isLate = this.#pending === false && !getMicrophoneState(room).cancelPending;
      if (isRoomConnected(room) && isLate) this.#request(false);
    });
    run.on(RoomEvent.LocalTrackPublished, ({ source }) => {
      if (source !== Track.Source.Microphone) return;
      enforceMicrophoneOff(room);
      this.#host.changed();
    });
    for (const event of [RoomEvent.TrackMuted, RoomEvent.TrackUnmuted, RoomEvent.LocalTrackUnpublished] as const)
      run.on(event, () => this.#host.changed());
  }

  /** By the record the others see an open microphone, while the user may still be asked to allow it. */
  roomConnected(): void {
    const own = this.#host.facts.selfParticipant;
    if (own && !own.microphone_muted) this.#host.report({ microphoneMuted: true });
  }

  mediaRefreshed(room: Room): void {
    enforceMicrophoneOff(room);
  }

  roomClosing(room: Room): void {
    shutDownMicrophone(room);
  }

  /** Whoever comes back does so by another press, and begins anew. */
  left(): void {
    this.#pending = null;
    this.#wantsMuted = startsMuted(this.#host);
  }

  #request(muted: boolean): void {
    this.#requests++;
    this.#repairs = 0;
    this.#pending = muted;
    this.#wantsMuted = muted;
    this.#host.changed();
  }

  async #carryOutWish(room: Room, signal: AbortSignal): Promise<void> {
    const request = this.#requests;
    if (!this.#wantsMuted) this.#host.clearError("microphone");
    try {
      await applyMicrophoneState(room, !this.#wantsMuted, chosenDevices.microphone, signal);
      if (request !== this.#requests || signal.aborted) return;
      this.#pending = null;
      this.#repairs = 0;
      this.#reportLive(room);
    } catch (error) {
      if (request !== this.#requests || signal.aborted || isAbortError(error)) return;
      // The headset of an earlier call may have been unplugged since.
      const isMissing = error instanceof Error && errorNameOf(error.cause) === "OverconstrainedError";
      if (isMissing && chosenDevices.microphone !== DEFAULT_DEVICE_ID) {
        chosenDevices.microphone = DEFAULT_DEVICE_ID;
        return this.#request(false);
      }
      // The room is still on its way, and says so itself. The microphone opens with it.
      if (!this.#wantsMuted && isEngineTimeout(error) && !isRoomConnected(room)) return void (this.#pending = false);
      if (!this.#wantsMuted) recordPublishFailure(room, error);
      this.#giveUp(
        this.#host.facts.conference && isEngineFailure(error)
          ? "Вошли в конференцию без микрофона: не удалось сразу подключить аудио. Можно попробовать включить микрофон позже."
          : errorMessageOf(error, "Не удалось обновить локальные устройства"),
      );
    }
  }

  async #repair(room: Room, signal: AbortSignal): Promise<void> {
    const state = getMicrophoneState(room);
    // An operation that still runs may be waiting for the user to answer the browser's prompt.
    if (!isRoomConnected(room) || this.isPending || state.cancelPending || isMicrophoneLive(room)) return;
    if (!state.enabled && this.#repairs === 0) return;

    const request = this.#requests;
    const attempt = ++this.#repairs;
    this.#reportLive(room);
    this.#log("microphone:watchdog:missing-track", {
      attempt,
      publicationCount: microphonePublications(room).length,
      microphoneEnabled: room.localParticipant.isMicrophoneEnabled,
    });
    try {
      await applyMicrophoneState(room, true, chosenDevices.microphone, signal);
      if (request !== this.#requests || signal.aborted) return;
      this.#repairs = 0;
      this.#reportLive(room);
    } catch (error) {
      if (request !== this.#requests || signal.aborted || isAbortError(error)) return;
      recordPublishFailure(room, error);
      const message = errorMessageOf(error, "Не удалось восстановить микрофон");
      this.#log("microphone:watchdog:repair-failed", { attempt, message });
      if (attempt >= REPAIR_ATTEMPTS)
        this.#giveUp("Микрофон был включен, но аудиодорожка перестала публиковаться. Включите микрофон еще раз.");
    }
  }

  #giveUp(message: string): void {
    this.#pending = null;
    this.#repairs = 0;
    this.#wantsMuted = true;
    this.#host.report({ microphoneMuted: true });
    this.#host.showError("microphone", message);
  }

  #reportLive(room: Room): void {
    this.#host.report({ microphoneMuted: !isMicrophoneLive(room) });
    this.#host.changed();
  }

  #log(name: string, details: object): void {
    logCallStep(this.#host.input.call.id, name, details);
  }
}

/** In a conference the record alone never opens the microphone: it may tell of an earlier room of this device. */
function startsMuted({ input, facts }: EngineHost): boolean {
  return facts.conference || input.call.presentation_only === true || facts.selfParticipant?.microphone_muted === true;
}

function hasEndedCapture(room: Room): boolean {
  return microphonePublications(room).some(({ track }) => track?.mediaStreamTrack.readyState === "ended");
}
