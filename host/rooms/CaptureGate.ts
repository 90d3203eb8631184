import { randomUUID } from "node:crypto";
import type { RoomObservation } from "../../shared/rooms/roomBridge.ts";
import { type RoomParticipant, roomParticipantKey } from "../../shared/rooms/roomRecords.ts";
import { asRecord, asText, isOneOf } from "../../shared/untrusted.ts";

export type Source = "microphone" | "camera";
/** Which sources are to be on. */
export type Sources = Record<Source, boolean>;

const SOURCES = ["microphone", "camera"] as const;

/** Renewed by every heartbeat, so it outlives one that was lost. */
const LEASE_MS = 25_000;
const PREVIEW_MS = 30_000;
/** By then a page has done what it was told, or it is ended. */
const OBEDIENCE_MS = 1500;
const PAGE_SILENCE_MS = 15_000;

/**
 * Decides at every moment whether this computer may use its camera, microphone and screen: for a participation that
 * was accepted here, while the server confirms it, or for a short preview. It knows no server and no page.
 */
export class CaptureGate {
  readonly #now: () => number;
  #epoch = 0;
  #boot: string = randomUUID();
  #consent = "";
  #endedParticipation = "";
  #lease = 0;
  #previewUntil = 0;
  #off: Sources = { microphone: true, camera: true };
  #offDeadline = 0;
  readonly #pendingStops = new Set<Source>();
  #pause: { deadline: number; acknowledged: boolean } | null = null;
  #observed: Partial<RoomObservation> = {};
  #observedAt: number;

  constructor(now: () => number) {
    this.#now = now;
    this.#observedAt = now();
  }

  /** Rises with every change of what may be captured. What began under another epoch has lost. */
  get epoch(): number {
    return this.#epoch;
  }

  /** New after every stop, so that the server can tell what it hears of. */
  get boot(): string {
    return this.#boot;
  }

  /** The participation that was accepted here, or nothing. */
  get consent(): string {
    return this.#consent;
  }

  /** What the page says it sends. */
  get observed(): Partial<RoomObservation> {
    return this.#observed;
  }

  get isPaused(): boolean {
    return this.#pause !== null;
  }

  get isPreviewing(): boolean {
    return this.#previewUntil !== 0;
  }

  /** The server still has to hear that something was turned off here. */
  get isStopPending(): boolean {
    return this.#pendingStops.size > 0;
  }

  canCapture(): boolean {
    const now = this.#now();
    return (this.#consent !== "" && !this.isPaused && now < this.#lease) || now < this.#previewUntil;
  }

  holds(participant: RoomParticipant | null): boolean {
    return this.#consent !== "" && this.#consent === roomParticipantKey(participant);
  }

  /** A participation that was ended here can only begin anew, by another invitation. */
  hasEnded(participant: RoomParticipant): boolean {
    return this.#endedParticipation === roomParticipantKey(participant);
  }

  isOff(source: Source): boolean {
    return this.#off[source];
  }

  /** Would turn on again what was turned off here, of which the server has not heard yet. */
  undoesStop(wanted: Sources): boolean {
    return SOURCES.some((source) => wanted[source] && this.#pendingStops.has(source));
  }

  /** Fences off whatever is under way. */
  raiseEpoch(): void {
    this.#epoch += 1;
  }

  /** The participation may capture from now on. Answers that were asked for earlier know nothing of it, and are void. */
  accept(participant: RoomParticipant): void {
    this.raiseEpoch();
    // Or the end of the preview would end this, too.
    this.#previewUntil = 0;
    this.#consent = roomParticipantKey(participant);
    this.#lease = this.#now() + LEASE_MS;
    this.#observedAt = this.#now();
  }

  /** The server has confirmed the participation, in a heartbeat that began at this time. */
  renew(began: number): boolean {
    if (this.#pause && !this.#pause.acknowledged) return false;
    if (this.#pause) this.#observedAt = this.#now();
    this.#pause = null;
    this.#lease = began + LEASE_MS;
    return true;
  }

  startPreview(): number {
    this.#previewUntil = this.#now() + PREVIEW_MS;
    return PREVIEW_MS / 1000;
  }

  endPreview(): void {
    this.#previewUntil = 0;
  }

  /** Turns off what is not wanted. Nothing is turned on before the server has confirmed it. */
  restrict(wanted: Sources): void {
    for (const source of SOURCES) this.#off[source] ||= !wanted[source];
    this.#offDeadline = this.#now() + OBEDIENCE_MS;
  }

  stopLocally(source: Source): void {
    this.raiseEpoch();
    this.#pendingStops.add(source);
    this.restrict({ microphone: source !== "microphone", camera: source !== "camera" });
  }

  confirm(wanted: Sources): void {
    for (const source of SOURCES) this.#off[source] = !wanted[source];
  }

  /** The server shows what it has heard of. */
  settleStops(participant: RoomParticipant | null): void {
    if (!this.holds(participant)) return;
    if (!participant?.microphone_enabled) this.#pendingStops.delete("microphone");
    if (!participant?.camera_enabled) this.#pendingStops.delete("camera");
  }

  observe(input: unknown): void {
    const { connected, microphone, camera, health_code } = asRecord(input);
    this.#observedAt = this.#now();
    this.#observed = {
      connected: connected === true,
      microphone: microphone === true,
      camera: camera === true,
      health_code: asText(health_code) || "unknown",
    };
  }

  /** What has to happen now. Asked several times a second. */
  check(): "stop" | "pause" | null {
    const now = this.#now();
    const isPast = (deadline: number) => deadline !== 0 && now >= deadline;
    const disobeys = SOURCES.some((source) => this.#observed[source] && this.#off[source]);
    if (isPast(this.#offDeadline) && disobeys) return "stop";
    if (isPast(this.#previewUntil)) return "stop";
    if (this.#pause) return !this.#pause.acknowledged && now >= this.#pause.deadline ? "stop" : null;
    if (!this.#consent) return null;
    if (now - this.#observedAt > PAGE_SILENCE_MS) return "stop";
    return now >= this.#lease ? "pause" : null;
  }

  pause(): void {
    this.raiseEpoch();
    this.#pause = { deadline: this.#now() + OBEDIENCE_MS, acknowledged: false };
  }

  acknowledgePause(epoch: unknown): void {
    if (!this.#pause || epoch !== this.#epoch) return;
    this.#pause.acknowledged = true;
    this.#observed = { connected: false, microphone: false, camera: false };
  }

  /** Ends everything, and says whether anything could have been captured. */
  stop(participant: RoomParticipant | null): boolean {
    const couldCapture = this.#consent !== "" || this.isPreviewing;
    this.#endedParticipation = this.#consent || roomParticipantKey(participant) || this.#endedParticipation;
    this.#pendingStops.clear();
    this.#pause = null;
    this.raiseEpoch();
    this.#off = { microphone: true, camera: true };
    this.#offDeadline = 0;
    this.#consent = "";
    this.#previewUntil = 0;
    this.#lease = 0;
    this.#observed = {};
    this.#boot = randomUUID();
    return couldCapture;
  }

  /** A computer that starts over is bound by nothing of before. */
  forget(): void {
    this.#endedParticipation = "";
  }
}

export function isSource(value: unknown): value is Source {
  return isOneOf(SOURCES, value);
}
