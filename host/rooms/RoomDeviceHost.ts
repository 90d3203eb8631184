import type { RoomSnapshot } from "../../shared/rooms/roomBridge.ts";
import {
  isRoomParticipantAdmitted,
  type RoomCommand,
  type RoomParticipant,
  roomParticipantKey,
} from "../../shared/rooms/roomRecords.ts";
import { asList, isRecord, messageOf } from "../../shared/untrusted.ts";
import type { HostFetch } from "../hostState.ts";
import { CaptureGate } from "./CaptureGate.ts";
import { Participation } from "./Participation.ts";
import { createRoomActions, type RoomDeviceActions } from "./roomActions.ts";
import { defaultRoomConfig, publicConfig } from "./roomConfig.ts";
import type { RoomDevice, RoomState } from "./RoomDevice.ts";
import { type RoomHeartbeatRequest, RoomServiceClient } from "./RoomServiceClient.ts";
import type { RoomStore, StoredDevice } from "./roomStore.ts";

interface RoomDeviceOptions {
  store: RoomStore;
  /** The server's address. */
  origin: string;
  fetch: HostFetch;
  media: RoomDevice["media"];
  platform: NodeJS.Platform;
  emit(snapshot: RoomSnapshot): void;
  /** Ends the page with all that it captures, even if its script hangs, and loads it again. */
  stopCapture(): void;
  /** In milliseconds, never turned back. */
  now?(): number;
}

type Heartbeat = Partial<RoomState> & { room?: { id: string; name: string } };

const HEARTBEAT_MS = 10_000;
const WATCH_MS = 250;

/**
 * A computer that is a meeting room. It alone holds the registration and decides what may be captured; the page in its
 * window draws the snapshots and asks.
 */
export class RoomDeviceHost implements RoomDevice {
  readonly gate: CaptureGate;
  readonly store: RoomStore;
  readonly service: RoomServiceClient;
  readonly media: RoomDevice["media"];
  state: RoomState = { participant: null, commands: [] };

  readonly #options: RoomDeviceOptions;
  readonly #now: () => number;
  readonly #participation: Participation;
  readonly #actions: RoomDeviceActions;
  #timers: NodeJS.Timeout[] = [];
  #heartbeat: Promise<void> | null = null;
  #events: AbortController | null = null;
  #acknowledgedCommand = 0;
  #isOnline = false;
  #isClosed = false;

  constructor(options: RoomDeviceOptions) {
    const { store, origin, fetch, media, now = () => performance.now() } = options;
    this.#options = options;
    this.#now = now;
    this.store = store;
    this.media = media;
    this.gate = new CaptureGate(now);
    this.service = new RoomServiceClient(origin, fetch, () => store.read().credential);
    this.#participation = new Participation(this);
    this.#actions = createRoomActions(this, this.#participation, options.platform, {
      acknowledge: (id) => this.#acknowledge(id),
      disconnect: () => this.#disconnect(),
    });
  }

  /** Settles after the first heartbeat. */
  async start(): Promise<void> {
    this.#timers = [
      setInterval(() => void this.pulse(), HEARTBEAT_MS).unref(),
      setInterval(() => this.checkCaptureLease(), WATCH_MS).unref(),
    ];
    await this.pulse();
  }

  close(): void {
    this.#isClosed = true;
    this.#timers.forEach(clearInterval);
    this.#events?.abort();
    this.safetyStop();
  }

  canCapture(): boolean {
    return this.gate.canCapture();
  }

  /** Fails with the code that tells the page what to say. */
  async request(action: string, input: Record<string, unknown>): Promise<unknown> {
    if (!Object.hasOwn(this.#actions, action)) throw new Error("invalid_command");
    return this.#actions[action as keyof RoomDeviceActions](input);
  }

  snapshot(): RoomSnapshot {
    const { gate, state } = this;
    const { config, roomId, enrollment } = this.store.read();
    const isOurs = gate.holds(state.participant);
    return {
      ...state,
      participant: state.participant && (isOurs ? this.#withLocalStops(state.participant) : { ...state.participant }),
      enrolled: roomId !== undefined,
      enrollment,
      config: publicConfig(config),
      accepted: isOurs && !gate.isPaused,
      captureEpoch: gate.epoch,
      recovering: gate.isPaused,
      localStopPending: gate.isStopPending,
      mediaAvailable: this.media !== null,
      online: this.#isOnline,
    };
  }

  publish(): void {
    this.#options.emit(this.snapshotOrFailure());
  }

  /** A computer whose settings cannot be read captures nothing, and says so. */
  snapshotOrFailure(): RoomSnapshot {
    try {
      return this.snapshot();
    } catch {
      this.#endCapture();
      return {
        enrolled: true,
        accepted: false,
        online: false,
        storageError: "room_storage_unavailable",
        config: publicConfig(defaultRoomConfig()),
      };
    }
  }

  applyState(next: Partial<RoomState>): void {
    const participant = isRecord(next.participant) ? next.participant : null;
    if (isOlder(participant, this.state.participant)) return;
    this.state = { ...this.state, ...next, participant, commands: listOf(next.commands) };
    this.gate.settleStops(participant);
    const isAccepted = this.gate.holds(participant) && isRoomParticipantAdmitted(participant);
    if (this.gate.consent && !isAccepted) return this.safetyStop();
    if (participant && !participant.camera_enabled && !this.gate.isPreviewing) this.stopNetworkCamera();
    this.publish();
  }

  safetyStop(): void {
    this.#endCapture();
    this.publish();
  }

  stopNetworkCamera(): void {
    this.media?.stop().catch(() => {
      // The next start fails with this, and tells the page.
    });
  }

  /** Tells the server how things stand here, and hears how they stand there. */
  pulse(): Promise<void> {
    if (this.#isClosed) return Promise.resolve();
    this.#heartbeat ??= this.#exchange().finally(() => {
      this.#heartbeat = null;
      this.publish();
    });
    return this.#heartbeat;
  }

  async #exchange(): Promise<void> {
    const { gate } = this;
    const { epoch } = gate;
    const began = this.#now();
    try {
      const stored = this.store.read();
      if (!stored.credential) return;
      if (!stored.roomId && !(await this.#isConfirmed(stored, epoch))) return;
      const reply = await this.service.request<Heartbeat>("heartbeat", this.#report());
      if (gate.epoch !== epoch) return;
      if (!isRecord(reply.room)) throw new Error("room_unavailable");
      this.#isOnline = true;
      this.applyState({ ...reply, name: reply.room.name, room_id: reply.room.id, enrollmentState: undefined });
      this.#renewLease(began, reply.participant ?? null);
      void this.#followEvents();
      await this.#participation.reflushLocalStops();
    } catch (error) {
      this.#isOnline = false;
      if (gate.epoch === epoch && messageOf(error) === "forbidden") await this.#noteWithdrawal();
    }
  }

  #report(): RoomHeartbeatRequest {
    const { gate, state } = this;
    const { participant } = state;
    const accepted = gate.consent ? participant : null;
    return {
      boot_id: gate.boot,
      session_id: accepted?.session_id ?? "",
      generation: accepted?.generation ?? 0,
      revision: participant?.revision ?? 0,
      ...gate.observed,
      helper_resources: this.media?.resourceSnapshot() ?? { heap_bytes: 0, goroutines: 0 },
      acknowledged_command: this.#acknowledgedCommand,
    };
  }

  /** Whether an administrator has entered the code that this computer shows. */
  async #isConfirmed({ credential }: StoredDevice, epoch: number): Promise<boolean> {
    const status = await this.#askStatus(credential);
    const { enrollment: _done, ...stored } = this.store.read();
    // Another code may have been asked for meanwhile.
    if (this.gate.epoch !== epoch || stored.credential !== credential) return false;
    if (status.state === "enrolled")
      this.store.write({ ...stored, roomId: status.room_id, deviceId: status.device_id });
    else this.state.enrollmentState = status.state;
    return status.state === "enrolled";
  }

  async #noteWithdrawal(): Promise<void> {
    this.safetyStop();
    const { epoch } = this.gate;
    const status = await this.#askStatus().catch(() => null);
    if (status && this.gate.epoch === epoch) this.state.enrollmentState = status.state;
  }

  #askStatus(credential?: string) {
    type Status = { state: string; room_id?: string; device_id?: string };
    return this.service.request<Status>("enrollment-status", undefined, credential);
  }

  #renewLease(began: number, participant: RoomParticipant | null): void {
    const { gate, media } = this;
    if (!gate.holds(participant) || !isRoomParticipantAdmitted(participant) || !gate.renew(began)) return;
    media?.renew(media.generation).catch(() => {
      // No network camera is running.
    });
  }

  /** One stream at a time. After its end the next heartbeat that succeeds opens another. */
  async #followEvents(): Promise<void> {
    if (this.#events || this.#isClosed) return;
    const events = (this.#events = new AbortController());
    try {
      await this.service.follow(events.signal, (state) => this.applyState(isRecord(state) ? state : {}));
    } catch {
      // A lost stream shows only as news that come with the heartbeat instead.
    }
    events.abort();
    if (this.#events === events) this.#events = null;
  }

  #disconnect(): void {
    this.#events?.abort();
    this.#events = null;
    this.#isOnline = false;
  }

  async #acknowledge(id: unknown): Promise<void> {
    this.#acknowledgedCommand = Number.isSafeInteger(id) ? (id as number) : 0;
    // One that is on its way was written before.
    await this.#heartbeat;
    await this.pulse();
  }

  checkCaptureLease(): void {
    const due = this.gate.check();
    if (due === "stop") return this.safetyStop();
    if (due !== "pause") return;
    this.gate.pause();
    this.stopNetworkCamera();
    this.publish();
  }

  #endCapture(): void {
    const couldCapture = this.gate.stop(this.state.participant);
    this.stopNetworkCamera();
    if (couldCapture) this.#options.stopCapture();
  }

  #withLocalStops(participant: RoomParticipant): RoomParticipant {
    const { gate } = this;
    return {
      ...participant,
      microphone_enabled: participant.microphone_enabled && !gate.isOff("microphone"),
      camera_enabled: participant.camera_enabled && !gate.isOff("camera"),
    };
  }
}

/** The page reads every one of them, and must survive whatever the server sends. */
function listOf(commands: unknown): RoomCommand[] {
  return asList(commands).filter(isRecord) as object[] as RoomCommand[];
}

function isOlder(next: RoomParticipant | null, known: RoomParticipant | null): boolean {
  if (!next || !known) return false;
  if (next.generation < known.generation) return true;
  return roomParticipantKey(next) === roomParticipantKey(known) && next.revision < known.revision;
}
