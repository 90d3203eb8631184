import { type ChildProcess, fork } from "node:child_process";
import { once } from "node:events";
import type { Socket } from "node:net";
import { join } from "node:path";
import type { Commands } from "./forwarder/commands.ts";
import type { Answer, Arrival, Order } from "./forwarder/main.ts";

/**
 * The forwarder is a process of its own. Its native engine can only be stopped for a whole process, and may hang at
 * that; a process can always be killed. One that has crashed is started again by the next arrival.
 */
export class ForwarderProcess {
  #child: ChildProcess | undefined;
  #lastId = 0;
  readonly #waiting = new Map<number, (answer: Answer) => void>();
  readonly #onStart: () => void;

  constructor(onStart: () => void) {
    this.#onStart = onStart;
  }

  get isRunning(): boolean {
    return this.#child !== undefined;
  }

  start(): ChildProcess {
    if (this.#child) return this.#child;
    const child = fork(join(import.meta.dirname, "forwarder/main.ts"), { execArgv: [] });
    this.#child = child;
    child.on("message", (answer: Answer) => this.#waiting.get(answer.id)?.(answer));
    child.on("error", (error) => console.error("The media forwarder cannot be reached", error));
    child.on("exit", () => {
      this.#child = undefined;
      for (const [id, settle] of this.#waiting) settle({ id, failure: "The media forwarder has ended" });
    });
    this.#onStart();
    return child;
  }

  /** Hands over the socket of a page that has been admitted. */
  admit(arrival: Arrival, socket: Socket): void {
    this.start().send({ arrival } satisfies Order, socket, (error) => error && socket.destroy());
  }

  run<Name extends keyof Commands>(name: Name, ...values: Parameters<Commands[Name]>) {
    const child = this.start();
    const id = ++this.#lastId;
    return new Promise<ReturnType<Commands[Name]>>((resolve, reject) => {
      this.#waiting.set(id, ({ value, failure }) => {
        this.#waiting.delete(id);
        if (failure === undefined) resolve(value as ReturnType<Commands[Name]>);
        else reject(new Error(failure));
      });
      // A command that cannot be sent fails when the process ends.
      child.send({ id, name, values } satisfies Order, () => {});
    });
  }

  async stop(): Promise<void> {
    if (this.#child?.kill("SIGKILL")) await once(this.#child, "exit");
  }
}
