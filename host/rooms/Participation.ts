import { randomUUID } from "node:crypto";
import type { RoomSnapshot } from "../../shared/rooms/roomBridge.ts";
import { type RoomParticipant, roomParticipantKey } from "../../shared/rooms/roomRecords.ts";
import { isSource, type Sources } from "./CaptureGate.ts";
import type { RoomDevice } from "./RoomDevice.ts";
import type { RoomMutationRequest } from "./RoomServiceClient.ts";

const NOTHING: Sources = { microphone: false, camera: false };

/**
 * The room's own part in a meeting. What turns something off holds at once and here; what turns it on waits for the
 * server, and loses against anything that happened meanwhile.
 */
export class Participation {
  readonly #device: RoomDevice;
  #queue: Promise<unknown> = Promise.resolve();

  constructor(device: RoomDevice) {
    this.#device = device;
  }

  /** For "accept" and "media". The input names the participation and revision that the asker saw. */
  async change(action: "accept" | "media", input: Record<string, unknown>, commandId = 0): Promise<RoomSnapshot> {
    const { gate, state } = this.#device;
    const { participant } = state;
    const wanted = { microphone: input.microphone_enabled === true, camera: input.camera_enabled === true };
    const isCurrent =
      participant !== null &&
      isMeant(participant, input) &&
      input.revision === participant.revision &&
      (input.intent_epoch === undefined || input.intent_epoch === gate.epoch);
    if (!isCurrent || gate.hasEnded(participant) || gate.isPaused) throw conflict();
    if (action === "media") {
      if (gate.undoesStop(wanted)) throw conflict();
      if (gate.consent) {
        if (!wanted.microphone || !wanted.camera) gate.raiseEpoch();
        this.#restrict(wanted);
      }
    }

    const { epoch } = gate;
    return this.#inTurn(async () => {
      const { participant: now } = this.#device.state;
      if (!now || gate.epoch !== epoch || !isSame(now, participant) || now.revision !== participant.revision)
        throw conflict();
      if (action === "media") {
        if (!gate.holds(now)) throw new Error("local_acceptance_required");
        this.#restrict(wanted);
      }
      const changed = await this.#send(action, now, wanted, commandId);
      const { participant: latest } = this.#device.state;
      const isOvertaken = !latest || !isSame(latest, now) || latest.revision > changed.revision;
      if (gate.epoch !== epoch || isOvertaken) throw conflict();
      gate.confirm(wanted);
      if (action === "accept") gate.accept(changed);
      return this.#apply(changed);
    });
  }

  /** Capture ends before anybody is asked. Whatever else changes meanwhile, the server is told. */
  async leave(): Promise<RoomSnapshot> {
    const { participant } = this.#device.state;
    this.#device.safetyStop();
    if (!participant) throw conflict();
    return this.#inTurn(async () => {
      const { participant: now } = this.#device.state;
      if (!now || !isSame(now, participant)) throw conflict();
      return this.#apply(await this.#send("leave", now, NOTHING));
    });
  }

  /** Turns one source off. Whichever revision the asker saw, and whether or not the server can be reached. */
  stopInput(input: Record<string, unknown>): RoomSnapshot {
    const { gate, state } = this.#device;
    const { participant } = state;
    if (!participant || !gate.holds(participant) || !isMeant(participant, input) || !isSource(input.source))
      throw conflict();
    gate.stopLocally(input.source);
    if (input.source === "camera") this.#device.stopNetworkCamera();
    this.#device.publish();
    this.flushLocalStops().catch(() => {
      // Every heartbeat tries again until the server shows the source off.
    });
    return this.#device.snapshot();
  }

  /** Those that are on their way may be enough. */
  async reflushLocalStops(): Promise<void> {
    await this.#queue;
    await this.flushLocalStops();
  }

  async flushLocalStops(): Promise<void> {
    const { gate, state } = this.#device;
    const { participant } = state;
    if (!participant || !gate.isStopPending || !gate.holds(participant) || gate.isPaused) return;
    await this.change("media", {
      ...participant,
      microphone_enabled: participant.microphone_enabled === true && !gate.isOff("microphone"),
      camera_enabled: participant.camera_enabled === true && !gate.isOff("camera"),
    });
  }

  #restrict(wanted: Sources): void {
    this.#device.gate.restrict(wanted);
    if (!wanted.camera) this.#device.stopNetworkCamera();
    this.#device.publish();
  }

  async #send(
    action: RoomMutationRequest["action"],
    participant: RoomParticipant,
    wanted: Sources,
    commandId = 0,
  ): Promise<RoomParticipant> {
    const { session_id, room_id, generation, revision } = participant;
    const request: RoomMutationRequest = {
      request_key: randomUUID(),
      session_id,
      room_id,
      generation,
      revision,
      action,
      command_id: commandId,
      microphone_enabled: wanted.microphone,
      camera_enabled: wanted.camera,
    };
    const reply = await this.#device.service.request<{ participant?: RoomParticipant }>("mutations", request);
    if (!reply.participant || !isSame(reply.participant, participant)) throw conflict();
    return reply.participant;
  }

  #apply(participant: RoomParticipant): RoomSnapshot {
    this.#device.applyState({ ...this.#device.state, participant });
    return this.#device.snapshot();
  }

  #inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
    const result = this.#queue.then(work);
    this.#queue = result.catch(() => {});
    return result;
  }
}

export function conflict(): Error {
  return new Error("room_conflict");
}

function isSame(one: RoomParticipant, other: RoomParticipant): boolean {
  return roomParticipantKey(one) === roomParticipantKey(other);
}

function isMeant({ session_id, generation }: RoomParticipant, input: Record<string, unknown>): boolean {
  return input.session_id === session_id && input.generation === generation;
}
