import { type Room, RoomEvent } from "livekit-client";
import type { Microphone } from "../microphone/Microphone.ts";
import type { DeviceFields } from "../room/CallRoomHandle.ts";
import type { EngineHost, EnginePart } from "../room/EnginePart.ts";
import { Reaction } from "../room/Reaction.ts";
import { errorMessageOf } from "../room/roomErrors.ts";
import type { RoomRun } from "../room/RoomRun.ts";
import { isRoomConnected } from "../room/roomState.ts";
import { chosenDevices } from "./chosenDevices.ts";
import { DeviceInventory } from "./DeviceInventory.ts";
import { type AudioDeviceEntry, DEFAULT_DEVICE_ID } from "./deviceListRules.ts";

const NOTICE_MS = 10_000;

/** The lists of devices, the chosen speaker, and the way back to the default when a headset is pulled out. */
export class AudioDevices implements EnginePart {
  readonly #host: EngineHost;
  readonly #microphone: Microphone;
  readonly #inventory: DeviceInventory;
  readonly #watching = new Reaction();
  readonly #plugging = new Reaction();
  readonly #canChooseOutput = isAudioOutputSelectionSupported();
  #noticeTimer: ReturnType<typeof setTimeout> | undefined;
  /** Switches run one after another, so the last one decides both the room's device and ours. */
  #switching = Promise.resolve();

  constructor(host: EngineHost, microphone: Microphone) {
    this.#host = host;
    this.#microphone = microphone;
    this.#inventory = new DeviceInventory(() => host.changed());
  }

  fields(): DeviceFields {
    return {
      microphoneDevices: this.#inventory.microphones,
      audioOutputDevices: this.#inventory.outputs,
      deviceInventoryStatus: this.#inventory.status,
      refreshDevices: this.#inventory.refresh,
      audioOutputSupported: this.#canChooseOutput,
      selectedAudioOutputDeviceId: chosenDevices.output,
      setAudioOutputDevice: this.#selectAudioOutputDevice,
    };
  }

  sync(): void {
    const { joined, room } = this.#host;
    this.#watching.to([joined], (signal) => joined && this.#inventory.watch(signal));
    this.#plugging.to([this.#inventory.microphones, isRoomConnected(room)], () => {
      if (!room || !isRoomConnected(room)) return;
      this.#playOnChosen(room);
      // While names are withheld, so are the ids: a device that is not listed may well be there.
      if (this.#inventory.status === "ready") this.#replaceUnplugged(room);
    });
  }

  roomCreated(run: RoomRun): void {
    run.on(RoomEvent.LocalTrackPublished, this.#inventory.refresh);
  }

  readonly #selectAudioOutputDevice = (deviceId: string): void => {
    const { room } = this.#host;
    if (!room || !isRoomConnected(room) || !this.#canChooseOutput) return;
    this.#host.clearError();
    this.#switchOutput(room, deviceId);
  };

  /** A browser may tell of the speakers of an earlier call only once the microphone is allowed. */
  #playOnChosen(room: Room): void {
    const { output } = chosenDevices;
    const isListed = this.#inventory.outputs.some(({ deviceId }) => deviceId === output);
    if (isListed && room.getActiveDevice("audiooutput") !== output) this.#switchOutput(room, output);
  }

  #replaceUnplugged(room: Room): void {
    const { microphones, outputs } = this.#inventory;
    if (isUnplugged(chosenDevices.output, outputs)) {
      this.#switchOutput(room, DEFAULT_DEVICE_ID);
      this.#showNotice("Устройство вывода отключилось, переключили звук на доступное устройство по умолчанию.");
    }
    if (isUnplugged(chosenDevices.microphone, microphones)) {
      this.#microphone.selectMicrophoneDevice(DEFAULT_DEVICE_ID);
      this.#showNotice("Микрофон отключился, переключили на доступное устройство по умолчанию.");
    }
  }

  /** Nothing is left for the user to do, so it goes away by itself. */
  #showNotice(text: string): void {
    this.#host.showError("devices", text);
    clearTimeout(this.#noticeTimer);
    this.#noticeTimer = setTimeout(() => this.#host.clearError("devices"), NOTICE_MS);
  }

  #switchOutput(room: Room, deviceId: string): void {
    clearTimeout(this.#noticeTimer);
    this.#switching = this.#switching.then(async () => {
      try {
        await room.switchActiveDevice("audiooutput", deviceId, deviceId !== DEFAULT_DEVICE_ID);
        chosenDevices.output = deviceId;
        this.#host.changed();
      } catch (error) {
        const message = errorMessageOf(error, "Не удалось переключить устройство вывода");
        const unsupported = "Этот браузер не поддерживает выбор устройства вывода звука.";
        this.#host.showError("devices", /does not support/i.test(message) ? unsupported : message);
      }
    });
  }
}

function isAudioOutputSelectionSupported(): boolean {
  return typeof HTMLMediaElement !== "undefined" && "setSinkId" in HTMLMediaElement.prototype;
}

function isUnplugged(chosen: string, devices: readonly AudioDeviceEntry[]): boolean {
  return chosen !== DEFAULT_DEVICE_ID && devices.length > 0 && !devices.some(({ deviceId }) => deviceId === chosen);
}
