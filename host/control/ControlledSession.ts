import { FreshnessWindow } from "../../shared/remoteControl/FreshnessWindow.ts";
import type { RemoteControlInput } from "../../shared/remoteControl/inputs.ts";
import { OrderedWork } from "../../shared/remoteControl/OrderedWork.ts";
import { WATCHDOG_MS } from "../../shared/remoteControl/packets.ts";
import { PACKET_REPLAY, type RemoteControlCipher } from "../../shared/remoteControl/RemoteControlCipher.ts";
import type { RemoteControlSession } from "../../shared/remoteControl/session.ts";
import { messageOf } from "../../shared/untrusted.ts";
import type { InputHelper } from "./InputHelper.ts";

export interface HeldInput {
  keys: string[];
  buttons: number[];
}

interface Surroundings {
  helper: Pick<InputHelper, "request">;
  now: () => number;
  /** Closes this session, too. */
  end(reason: "congestion" | "invalid_input" | "peer_stopped"): void;
}

const MAX_PENDING = 64;

/** From the consent to the end: applies what the one controller does, in order and while it is fresh. */
export class ControlledSession {
  record: RemoteControlSession;
  /** When the controller was last heard. */
  lastPeer: number;
  readonly #cipher: RemoteControlCipher;
  readonly #around: Surroundings;
  readonly #freshness: FreshnessWindow;
  readonly #heldKeys = new Set<string>();
  readonly #heldButtons = new Set<number>();
  readonly #incoming = new OrderedWork(MAX_PENDING);
  /** Of the last button or release. Moves are numbered with them, but come on a way of their own. */
  #lastPosition = 0;
  #closed = false;

  constructor(record: RemoteControlSession, cipher: RemoteControlCipher, around: Surroundings) {
    this.record = record;
    this.#cipher = cipher;
    this.#around = around;
    this.#freshness = new FreshnessWindow(around.now);
    this.lastPeer = around.now();
  }

  sealHeartbeat(): Promise<Uint8Array> {
    return this.#cipher.seal({ type: "heartbeat", challenge: this.#freshness.issue() });
  }

  /** Settles once the packet has been dealt with. */
  async receive(packet: Uint8Array): Promise<void> {
    if (this.#incoming.isFull) return this.#around.end("congestion");
    await this.#incoming.add(() => this.#process(packet));
  }

  /** Nothing is applied any more. What is still held has to be let go. */
  close(): HeldInput {
    this.#closed = true;
    this.#cipher.dispose();
    return { keys: [...this.#heldKeys], buttons: [...this.#heldButtons] };
  }

  async #process(packet: Uint8Array): Promise<void> {
    if (this.#closed) return;
    try {
      const input = await this.#cipher.open(packet);
      if (!this.#closed) await this.#take(input);
    } catch (error) {
      if (!this.#closed && messageOf(error) !== PACKET_REPLAY) this.#around.end("invalid_input");
    }
  }

  async #take({ challenge, ...input }: RemoteControlInput): Promise<void> {
    const { helper, now, end } = this.#around;
    if (!this.#freshness.accepts(challenge)) {
      // Anything else may press or let go, and cannot be left out.
      if (input.type === "move" || input.type === "heartbeat") return;
      throw new Error("stale input");
    }
    if (input.type === "heartbeat") {
      this.lastPeer = now();
    } else if (input.type === "stop") {
      end("peer_stopped");
    } else if (input.type === "release") {
      this.#lastPosition = input.position;
      await helper.request("release");
      this.#heldKeys.clear();
      this.#heldButtons.clear();
    } else {
      // It would drag away what has just been pressed.
      const isOvertaken = input.type === "move" && input.position <= this.#lastPosition;
      if (input.type === "button") this.#lastPosition = input.position;
      if (!isOvertaken && now() - this.lastPeer < WATCHDOG_MS) await this.#apply(input);
    }
  }

  /** A key counts as held from before it is pressed until it has surely been let go. */
  async #apply(input: RemoteControlInput): Promise<void> {
    const note = (change: "add" | "delete") => {
      if (input.type === "key") this.#heldKeys[change](input.code);
      if (input.type === "button") this.#heldButtons[change](input.button);
    };
    const goesDown = "down" in input && input.down;
    if (goesDown) note("add");
    await this.#around.helper.request("input", { event: input });
    if (!goesDown) note("delete");
  }
}
