import { type ChildProcessByStdio, spawn } from "node:child_process";
import { EventEmitter } from "node:events";
import type { Readable, Writable } from "node:stream";
import { asRecord, isOneOf } from "../../shared/untrusted.ts";

/** A program that moves the mouse and presses the keys of this computer, told to by lines of JSON. */
export interface HelperProcess extends Pick<ChildProcessByStdio<Writable, Readable, null>, "stdin" | "stdout"> {
  on(event: "error" | "exit", listener: () => void): unknown;
  kill(signal: "SIGKILL"): unknown;
}

export type HelperReply = Record<string, unknown>;

interface WaitingRequest extends PromiseWithResolvers<HelperReply> {
  timer: NodeJS.Timeout;
}

const PROTOCOL_VERSION = 2;
const REPLY_WAIT_MS = 1500;
const MAX_WAITING = 64;
const MAX_UNREAD_CHARACTERS = 65_536;
/** Reasons that the program itself may give. */
const REFUSALS = ["permission_required", "display_mismatch", "input_denied"] as const;

/** The link to the program. "failure" says that it has ended; the next request starts it again. */
export class InputHelper extends EventEmitter<{ failure: [] }> {
  readonly #start: () => HelperProcess;
  readonly #waiting = new Map<unknown, WaitingRequest>();
  #process: HelperProcess | null = null;
  #lastId = 0;

  constructor(executable: string, start = () => startProgram(executable)) {
    super();
    this.#start = start;
  }

  async request(op: string, fields: object = {}): Promise<HelperReply> {
    const program = (this.#process ??= this.#startProgram());
    if (this.#waiting.size >= MAX_WAITING) throw new Error("helper_congested");
    const id = ++this.#lastId;
    const timer = setTimeout(() => {
      this.#settle(id)?.reject(new Error("helper_timeout"));
      program.kill("SIGKILL");
    }, REPLY_WAIT_MS);
    const request = { ...Promise.withResolvers<HelperReply>(), timer };
    this.#waiting.set(id, request);
    program.stdin.write(`${JSON.stringify({ id, op, ...fields })}\n`, (error) => {
      if (error) this.#settle(id)?.reject(new Error("helper_unavailable"));
    });
    return request.promise;
  }

  /** The program lets go of everything and ends when it has nobody to listen to. */
  close(): void {
    this.#process?.stdin.end();
  }

  #startProgram(): HelperProcess {
    const program = this.#start();
    const fail = () => this.#noteEnd(program);
    program.on("error", fail);
    program.on("exit", fail);
    program.stdin.on("error", fail);
    let unread = "";
    program.stdout.setEncoding("utf8").on("data", (chunk: string) => {
      unread += chunk;
      if (unread.length > MAX_UNREAD_CHARACTERS) return void program.kill("SIGKILL");
      const lines = unread.split("\n");
      unread = lines.pop() ?? "";
      for (const line of lines) if (!this.#take(line)) return void program.kill("SIGKILL");
    });
    return program;
  }

  #take(line: string): boolean {
    let reply: HelperReply;
    try {
      reply = asRecord(JSON.parse(line));
    } catch {
      return false;
    }
    const request = this.#settle(reply.id);
    if (reply.ok === true && reply.version === PROTOCOL_VERSION) request?.resolve(reply);
    else request?.reject(new Error(isOneOf(REFUSALS, reply.error) ? reply.error : "helper_rejected"));
    return true;
  }

  #settle(id: unknown): WaitingRequest | undefined {
    const request = this.#waiting.get(id);
    this.#waiting.delete(id);
    clearTimeout(request?.timer);
    return request;
  }

  #noteEnd(program: HelperProcess): void {
    if (program !== this.#process) return;
    this.#process = null;
    for (const id of [...this.#waiting.keys()]) this.#settle(id)?.reject(new Error("helper_unavailable"));
    this.emit("failure");
  }
}

function startProgram(executable: string): HelperProcess {
  return spawn(executable, { stdio: ["pipe", "pipe", "ignore"], windowsHide: true });
}
