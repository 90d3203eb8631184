import { type ChildProcessByStdio, spawn } from "node:child_process";
import { randomUUID } from "node:crypto";
import type { Readable, Writable } from "node:stream";
import type { RoomMediaStatus } from "../../shared/rooms/roomBridge.ts";
import { asRecord, asText, isInteger, isOneOf } from "../../shared/untrusted.ts";
import { CAMERA_FAILURES } from "./cameraFailures.ts";
import type { RtspSource } from "./roomConfig.ts";

export type MediaProcess = ChildProcessByStdio<Writable, Readable, null>;

interface RoomMediaOptions {
  /** The program and the FFmpeg that it uses. */
  binary: string;
  ffmpeg: string;
  /** Fails with "camera_configuration" when there is no such network camera. */
  readSource(id: string): Pick<RtspSource, "url" | "destinations">;
  onStatus(status: RoomMediaStatus): void;
  spawnProcess?: (binary: string, args: string[]) => MediaProcess;
}

interface Resources {
  heap_bytes: number;
  goroutines: number;
}

interface MediaReply {
  generation: number;
  /** Of a start. */
  offer?: unknown;
}

interface WaitingRequest extends PromiseWithResolvers<MediaReply> {
  generation: number;
  timer: NodeJS.Timeout;
}

const STATUSES = [
  "ok",
  "live",
  "lease_expired",
  "invalid_command",
  "stale_generation",
  "not_started",
  ...CAMERA_FAILURES,
] as const;

const MAX_LINE_CHARACTERS = 96 * 1024;
const REPLY_MS = 10_000;
const OBEDIENCE_MS = 2000;
const LAST_RESORT_MS = 4000;
const MAX_HEAP_BYTES = 16 * 1024 ** 3;

/**
 * The link to the program that reads a network camera. One process serves one start: ending it is what guarantees that
 * no earlier start and no late answer brings a picture back.
 */
export class RoomMediaHost {
  readonly #options: RoomMediaOptions;
  readonly #waiting = new Map<unknown, WaitingRequest>();
  #generation = 0;
  #process: MediaProcess | null = null;
  #operation: { id: string } | null = null;
  #ending: Promise<void> = Promise.resolve();
  #resources: Resources | null = null;

  constructor(options: RoomMediaOptions) {
    this.#options = options;
  }

  get generation(): number {
    return this.#generation;
  }

  async start(sourceId: string, operationId: string): Promise<{ generation: number; offer: string }> {
    if (!/^[a-z\d-]{1,64}$/i.test(operationId)) throw new Error("invalid_command");
    const operation = { id: operationId };
    this.#operation = operation;
    await this.#terminate();
    // Another start, or a stop, came meanwhile.
    if (this.#operation !== operation) throw new Error("stale_generation");
    const { url, destinations } = this.#options.readSource(sourceId);
    this.#generation += 1;
    const { generation, offer } = await this.#request("start", { source: { url, destinations } });
    return { generation, offer: asText(offer) };
  }

  async answer(generation: unknown, answer: unknown): Promise<MediaReply> {
    this.#expectCurrent(generation);
    return this.#request("answer", { answer });
  }

  async renew(generation: unknown): Promise<MediaReply> {
    this.#expectCurrent(generation);
    return this.#request("renew", {});
  }

  /** With an operation's id, only if that is the current one. Settles when the program has ended. */
  async stop(operationId?: string): Promise<void> {
    if (operationId !== undefined && operationId !== this.#operation?.id) return;
    this.#operation = null;
    await this.#terminate();
  }

  resourceSnapshot(): Resources {
    return (this.#process && this.#resources) ?? { heap_bytes: 0, goroutines: 0 };
  }

  #expectCurrent(generation: unknown): void {
    if (!this.#process || generation !== this.#generation) throw new Error("stale_generation");
  }

  #request(action: string, fields: object): Promise<MediaReply> {
    const program = (this.#process ??= this.#launch());
    const id = randomUUID();
    const generation = this.#generation;
    const timer = setTimeout(() => void this.#end(program), REPLY_MS);
    const request = { ...Promise.withResolvers<MediaReply>(), generation, timer };
    this.#waiting.set(id, request);
    program.stdin.write(`${JSON.stringify({ ...fields, id, action, generation })}\n`);
    return request.promise;
  }

  #launch(): MediaProcess {
    const { binary, ffmpeg, spawnProcess = startProgram } = this.#options;
    const program = spawnProcess(binary, ["--ffmpeg", ffmpeg]);
    this.#resources = null;
    const fail = () => this.#noteEnd(program);
    program.on("error", fail).on("exit", fail);
    program.stdin.on("error", () => void this.#end(program));
    let unread = "";
    program.stdout.setEncoding("utf8").on("data", (chunk: string) => {
      const lines = (unread + chunk).split("\n");
      unread = lines.pop() ?? "";
      const isTooLong = [...lines, unread].some(({ length }) => length > MAX_LINE_CHARACTERS);
      if (isTooLong || !lines.every((line) => this.#take(program, line))) void this.#end(program);
    });
    return program;
  }

  /** False for a line that no such program writes. */
  #take(program: MediaProcess, line: string): boolean {
    if (program !== this.#process) return true;
    let message: Record<string, unknown>;
    try {
      message = asRecord(JSON.parse(line));
    } catch {
      return false;
    }
    const { id, generation, status, offer, resources } = message;
    if (!isOneOf(STATUSES, status) || !Number.isSafeInteger(generation)) return true;
    const request = this.#waiting.get(id);
    if (request && request.generation === generation) {
      this.#settle(id);
      if (status === "ok") request.resolve({ generation: request.generation, offer });
      else request.reject(new Error(status));
    }
    if (generation !== this.#generation) return true;
    if (status === "ok" && areResources(resources)) this.#resources = resources;
    this.#options.onStatus({ generation: this.#generation, status });
    return true;
  }

  #settle(id: unknown): WaitingRequest | undefined {
    const request = this.#waiting.get(id);
    clearTimeout(request?.timer);
    this.#waiting.delete(id);
    return request;
  }

  /** It has ended by itself, or could not even start. */
  #noteEnd(program: MediaProcess): void {
    if (program !== this.#process) return;
    this.#forgetProcess();
    this.#options.onStatus({ generation: this.#generation, status: "camera_media_failed" });
  }

  #end(program: MediaProcess): Promise<void> {
    return program === this.#process ? this.#terminate().catch(() => {}) : Promise.resolve();
  }

  /** One that cannot be ended keeps every later one from starting: two would fight for the camera. */
  #terminate(): Promise<void> {
    const program = this.#process;
    if (!program) return this.#ending;
    this.#forgetProcess();
    this.#ending = endProgram(program);
    this.#ending.catch(() => {
      // Whoever stops or starts next hears of it.
    });
    return this.#ending;
  }

  #forgetProcess(): void {
    this.#process = null;
    for (const id of [...this.#waiting.keys()]) this.#settle(id)?.reject(new Error("camera_media_failed"));
  }
}

function endProgram(program: MediaProcess): Promise<void> {
  const hasEnded = program.exitCode !== null || program.signalCode !== null || program.pid === undefined;
  if (hasEnded) return Promise.resolve();
  return new Promise((resolve, reject) => {
    const kill = setTimeout(() => program.kill("SIGKILL"), OBEDIENCE_MS);
    const giveUp = setTimeout(() => reject(new Error("camera_media_failed")), LAST_RESORT_MS);
    program.once("exit", () => {
      clearTimeout(kill);
      clearTimeout(giveUp);
      resolve();
    });
    // It ends its FFmpeg, and then itself, when nobody is left to listen to.
    program.stdin.end();
  });
}

function areResources(value: unknown): value is Resources {
  const { heap_bytes, goroutines } = asRecord(value);
  const isCount = (count: unknown, limit: number) => isInteger(count) && count >= 0 && count <= limit;
  return isCount(heap_bytes, MAX_HEAP_BYTES) && isCount(goroutines, 100_000);
}

/** Without an environment, it learns nothing of this computer's user. */
function startProgram(binary: string, args: string[]): MediaProcess {
  return spawn(binary, args, { env: {}, stdio: ["pipe", "pipe", "ignore"], windowsHide: true });
}
