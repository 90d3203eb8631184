import { randomUUID } from "node:crypto";
import type { RoomActions, RoomSnapshot } from "../../shared/rooms/roomBridge.ts";
import { type RoomCommand, type RoomEquipment, roomParticipantKey } from "../../shared/rooms/roomRecords.ts";
import { byDeviceClock } from "../../shared/serverClock.ts";
import { asText, clamp, isFiniteNumber, isOneOf } from "../../shared/untrusted.ts";
import { conflict, type Participation } from "./Participation.ts";
import { ROOM_LAYOUTS, type RoomConfig, validateConfiguration } from "./roomConfig.ts";
import type { RoomDevice } from "./RoomDevice.ts";

/** What the page asks of the room's computer itself. The other actions concern its window or its mode. */
type DeviceAction = Exclude<
  keyof RoomActions,
  "capabilities" | "enter" | "displays" | "display" | "exit-unenrolled" | "forget"
>;

type Input = Record<string, unknown>;

export type RoomDeviceActions = {
  [Action in DeviceAction]: (input: Input) => RoomActions[Action][1] | Promise<RoomActions[Action][1]>;
} & { forget(input: Input): Promise<{ ok: true }> };

interface Connection {
  acknowledge(commandId: unknown): Promise<void>;
  disconnect(): void;
}

const PLATFORM_NAMES: { [Platform in NodeJS.Platform]?: string } = { win32: "windows", darwin: "macos" };

export function createRoomActions(
  device: RoomDevice,
  participation: Participation,
  platform: NodeJS.Platform,
  connection: Connection,
): RoomDeviceActions {
  const { gate, store, service } = device;
  /** Tablets that were turned away here, which the server may not have heard of yet. */
  const revoked = new Set<unknown>();

  /** Read anew after every wait, so that no other change is lost. */
  function changeConfig(change: Partial<RoomConfig>): void {
    const stored = store.read();
    store.write({ ...stored, config: { ...stored.config, ...change } });
  }

  async function reportEquipment(): Promise<void> {
    const { sources, selectedCamera, volume, layout } = store.read().config;
    const cameras = sources.map(({ id, name, kind }) => ({ id, name, kind }));
    const equipment: RoomEquipment = {
      cameras,
      selected_camera: selectedCamera,
      microphone: "",
      speaker: "",
      volume,
      layout,
    };
    await service.request("equipment", equipment);
  }

  async function control(action: "camera" | "volume" | "layout" | "retry", input: Input): Promise<RoomSnapshot> {
    if (action === "camera") {
      const id = input.camera_id;
      const isKnown = () => store.read().config.sources.some((source) => source.id === id);
      if (!isKnown()) throw invalid();
      await device.media?.stop();
      if (!isKnown()) throw invalid();
      changeConfig({ selectedCamera: asText(id) });
    } else if (action === "volume") {
      if (!isFiniteNumber(input.volume) || input.volume < 0 || input.volume > 1) throw invalid();
      changeConfig({ volume: input.volume });
    } else if (action === "layout") {
      if (!isOneOf(ROOM_LAYOUTS, input.layout)) throw invalid();
      changeConfig({ layout: input.layout });
    }
    if (action === "camera" || action === "retry") {
      device.state.cameraRevision = (device.state.cameraRevision ?? 0) + 1;
    }
    device.publish();
    await reportEquipment();
    return device.snapshot();
  }

  function controlHere(action: "camera" | "volume" | "layout" | "retry") {
    return async (input: Input) => {
      if (!gate.consent || !gate.canCapture()) throw new Error("local_acceptance_required");
      return control(action, input);
    };
  }

  /** Carries out what a tablet asked for. Not the page's word counts, but the server's. */
  async function command({ id }: Input): Promise<{ command: RoomCommand; state: RoomSnapshot }> {
    const { participant } = device.state;
    const listed = device.state.commands.find((each) => each.id === id);
    const isMeant =
      listed?.session_id === participant?.session_id &&
      listed?.generation === participant?.generation &&
      listed?.payload.revision === participant?.revision;
    if (!listed || !participant || !isMeant || gate.isStopPending || revoked.has(listed.controller_id))
      throw conflict();
    const { epoch } = gate;
    const held = await service.request<RoomCommand>("command", { id });
    const { participant: now } = device.state;
    const isSame =
      roomParticipantKey(now) === roomParticipantKey(participant) && now?.revision === participant.revision;
    if (gate.epoch !== epoch || !isSame || revoked.has(held.controller_id)) throw conflict();
    return { command: held, state: await carryOut(held) };
  }

  function carryOut({ id, action, payload, session_id, generation }: RoomCommand): Promise<RoomSnapshot> {
    if (action === "accept" || action === "media") {
      return participation.change(action, { ...payload, intent_epoch: undefined, session_id, generation }, id);
    }
    if (!gate.holds(device.state.participant)) throw new Error("local_acceptance_required");
    if (!isOneOf(["camera", "volume", "layout", "retry"], action)) throw new Error("invalid_command");
    const { volume } = payload;
    return control(action, { ...payload, volume: isFiniteNumber(volume) ? clamp(volume, 0, 1) : volume });
  }

  async function requireGrant(id: unknown): Promise<void> {
    if (!(await isApproved(id))) throw new Error("configuration_approval_required");
  }

  async function isApproved(id: unknown): Promise<boolean> {
    const grant = encodeURIComponent(asText(id));
    return (await service.request<{ approved?: boolean }>(`configuration?id=${grant}`)).approved === true;
  }

  function requireNoMeeting(): void {
    if (gate.consent) throw new Error("leave_before_configuration");
  }

  return {
    state: () => device.snapshotOrFailure(),

    async enroll() {
      if (!store.available()) throw new Error("secure_storage_unavailable");
      if (store.read().roomId !== undefined) throw new Error("already_enrolled");
      const { credential, ...enrollment } = await service.request<{ credential: string; code: string }>("enrollments", {
        platform: PLATFORM_NAMES[platform] ?? "linux",
      });
      const stored = store.read();
      // The code before may just have been entered.
      if (stored.roomId !== undefined) throw new Error("already_enrolled");
      store.write({ ...stored, credential, enrollment });
      device.state.enrollmentState = undefined;
      device.publish();
      return enrollment;
    },

    async "reset-revoked"() {
      const { epoch } = gate;
      const { state } = await service.request<{ state: string }>("enrollment-status");
      if (gate.epoch !== epoch || state !== "revoked") throw new Error("forbidden");
      device.safetyStop();
      connection.disconnect();
      store.clear();
      device.state = { participant: null, commands: [] };
      gate.forget();
      device.publish();
      return device.snapshot();
    },

    async forget({ approvalId }) {
      await requireGrant(approvalId);
      device.safetyStop();
      await service.request("retire", {});
      store.clear();
      return { ok: true };
    },

    request: ({ target }) => service.request("request", { target, request_key: randomUUID() }),
    accept: (input) => participation.change("accept", input),
    media: (input) => participation.change("media", input),
    leave: () => participation.leave(),
    "stop-input": (input) => participation.stopInput(input),
    camera: controlHere("camera"),
    volume: controlHere("volume"),
    layout: controlHere("layout"),
    retry: controlHere("retry"),

    command,
    async ack({ id }) {
      await connection.acknowledge(id);
      return null;
    },
    observe(input) {
      gate.observe(input);
      return null;
    },
    "capture-stopped"({ epoch }) {
      gate.acknowledgePause(epoch);
      return null;
    },
    async "media-token"() {
      const { participant } = device.state;
      if (!participant || !gate.holds(participant) || !gate.canCapture()) throw new Error("local_acceptance_required");
      const { epoch } = gate;
      const { session_id, generation } = participant;
      const reply = await service.request<{ url: string; token: string }>("media", { session_id, generation });
      if (gate.epoch !== epoch || !gate.holds(participant)) throw conflict();
      return reply;
    },

    async pair() {
      const { code, expires_at } = await service.request<RoomActions["pair"][1]>("pairing", {});
      return { code, expires_at: byDeviceClock(expires_at) ?? expires_at };
    },
    controllers: () => service.request("controllers"),
    async "confirm-controller"({ id, revoke }) {
      if (revoke === true) {
        revoked.add(id);
        gate.raiseEpoch();
        device.publish();
      }
      return service.request("controllers", { id, revoke: revoke === true });
    },

    configure: () => service.request("configuration", {}),
    "configuration-status": async ({ id }) => ({ approved: await isApproved(id) }),
    async "save-configuration"({ approvalId, config }) {
      await requireGrant(approvalId);
      requireNoMeeting();
      const stored = store.read();
      store.write({ ...stored, config: validateConfiguration(config, stored.config) });
      device.publish();
      await reportEquipment();
      return device.snapshot();
    },
    async preview({ approvalId }) {
      await requireGrant(approvalId);
      requireNoMeeting();
      return { expiresIn: gate.startPreview() };
    },
    async "stop-preview"() {
      // A meeting that was accepted meanwhile has ended the preview, and the camera is its own now.
      if (gate.isPreviewing) {
        gate.endPreview();
        await device.media?.stop();
      }
      return null;
    },

    async "camera-start"({ id, operationId }) {
      const isOn = device.state.participant?.camera_enabled === true && !gate.isOff("camera");
      if (!gate.canCapture() || !(gate.isPreviewing || isOn)) throw new Error("local_acceptance_required");
      if (!device.media) throw new Error("room_runtime_unavailable");
      return device.media.start(asText(id), asText(operationId));
    },
    async "camera-answer"({ generation, answer }) {
      if (!gate.canCapture()) throw new Error("local_acceptance_required");
      return (await device.media?.answer(generation, answer)) ?? null;
    },
    async "camera-stop"({ operationId }) {
      await device.media?.stop(asText(operationId));
      return null;
    },
  };
}

function invalid(): Error {
  return new Error("invalid_configuration");
}
