/*
 * Runs one remote-control session at a time from the controlling side: a request to the server,
 * polling until the other user agrees, then sealed packets both ways. What belongs to a session
 * lives in one attempt object. Stopping replaces that object with null, so async steps compare
 * their own attempt with the current one after waiting and give up if they differ. One timer
 * drives polling, heartbeats, the watchdog and the pace of mouse moves. Input flows only after a
 * heartbeat from the host has brought a challenge.
 */
import type { PointerMove, RemoteControlInput, UserInput } from "../../../shared/remoteControl/inputs.ts";
import { OrderedWork } from "../../../shared/remoteControl/OrderedWork.ts";
import { HEARTBEAT_MS, MAX_PACKET_BYTES, type Stream, WATCHDOG_MS } from "../../../shared/remoteControl/packets.ts";
import {
  createCipher,
  generateIdentity,
  PACKET_REPLAY,
  type RemoteControlCipher,
  type RemoteControlIdentity,
} from "../../../shared/remoteControl/RemoteControlCipher.ts";
import { isExpired, type RemoteControlSession } from "../../../shared/remoteControl/session.ts";
import { messageOf } from "../../../shared/untrusted.ts";

export interface RemoteControlControllerState {
  state: "idle" | "pending" | "active";
  /** Why the last session ended. "local_stop" is the user's own doing. */
  reason: string;
  /** Of the remote computer; empty while unknown. */
  platform: string;
}

export interface ControllerSurroundings {
  /** The shared screen that is asked for. */
  binding: Pick<RemoteControlSession, "context_type" | "context_id" | "host_identity" | "track_sid">;
  /** One request below the server's remote-control sessions. */
  api(suffix: string, method: "GET" | "POST", body?: object): Promise<RemoteControlSession>;
  /** Publishes a packet to the computer that shares the screen, and to nobody else. */
  send(packet: Uint8Array, reliable: boolean): Promise<void>;
  /**
   * Also called with idle and a reason when a stop finds nothing running.
   */
  onState(state: RemoteControlControllerState): void;
}

/** From one press of the button to the end of what came of it. */
interface Attempt {
  session?: RemoteControlSession;
  /**
   * Given up once the cipher exists. Its absence keeps later polls from connecting again.
   */
  identity?: RemoteControlIdentity;
  cipher?: RemoteControlCipher;
  /** The last one that came from the remote computer. Every input carries it. */
  challenge: string;
  /** What came before there was a cipher to open it with. */
  early: Uint8Array[];
  incoming: OrderedWork;
  outgoing: OrderedWork;
  /** A newer move replaces it. */
  pointer: (PointerMove & { position: number }) | null;
  timer: ReturnType<typeof setInterval>;
  /**
   * When the last heartbeat was opened, or when the cipher was made if none has been. Means
   * nothing before that.
   */
  lastPeer: number;
  lastPoll: number;
  lastBeat: number;
  lastPointer: number;
  polling: boolean;
}

export const initialControllerState: RemoteControlControllerState = { state: "idle", reason: "", platform: "" };

/**
 * Slightly longer than the 16.67 ms between moves, so a punctual tick can send one. With 16 ms, a
 * tick would come too early and a move would go out only on every second one.
 */
const TICK_MS = 17;
const MOVE_MS = 1000 / 60;
const POLL_MS = 1000;
const MAX_EARLY = 8;
const MAX_INCOMING = 16;
const MAX_OUTGOING = 32;
/** A click that comes this late could hit something else. */
const MAX_DELAY_MS = 250;

/** Asks for control of the computer whose screen is shown, and carries what the user does to it. */
export class RemoteControlController {
  readonly #around: ControllerSurroundings;
  #attempt: Attempt | null = null;
  #state = initialControllerState.state;
  /**
   * Counts moves, buttons and releases together, and runs on from one attempt to the next.
   */
  #position = 0;

  constructor(around: ControllerSurroundings) {
    this.#around = around;
  }

  async request(): Promise<void> {
    if (this.#attempt) return;
    // Stored before the first wait, so that a second press finds it and does nothing.
    const attempt = (this.#attempt = this.#begin());
    this.#update("pending");
    try {
      attempt.identity = await generateIdentity();
      if (attempt !== this.#attempt) return;
      const wish = { ...this.#around.binding, public_key: attempt.identity.publicKey };
      const session = await this.#around.api("", "POST", wish);
      // A stop during the request had no session to revoke yet, so it is done here.
      if (attempt !== this.#attempt) return this.#revoke(session, "local_stop");
      attempt.session = session;
    } catch {
      if (attempt === this.#attempt) this.stop("request_failed");
    }
  }

  /** Dropped while nobody would take it. */
  send(input: UserInput): void {
    const attempt = this.#attempt;
    // Silence blocks input here at once, without waiting for the next tick to end the attempt.
    if (!attempt?.challenge || performance.now() - attempt.lastPeer >= WATCHDOG_MS) return;
    if (input.type === "move") {
      // A move waits for a tick while a button goes straight to the queue. If the move takes
      // position 7 and a click follows with 8, the click can leave first, and the numbers still
      // tell their order.
      attempt.pointer = { ...input, position: ++this.#position };
    } else if (input.type === "release" || input.type === "button") {
      // A waiting move would otherwise go out after the release.
      if (input.type === "release") attempt.pointer = null;
      this.#transmit(attempt, { ...input, position: ++this.#position });
    } else this.#transmit(attempt, input);
  }

  async receive(sender: string, packet: Uint8Array): Promise<void> {
    const attempt = this.#attempt;
    if (!attempt || sender !== this.#around.binding.host_identity || packet.length > MAX_PACKET_BYTES) return;
    const { cipher, early, incoming } = attempt;
    if (!cipher) {
      // Eight packets may wait for the cipher; a ninth ends the attempt. Each is copied, so later
      // changes to the caller's buffer do not reach it.
      if (early.length === MAX_EARLY) this.stop("congestion");
      else early.push(packet.slice());
    } else if (incoming.isFull) this.stop("congestion");
    else await incoming.add(() => this.#open(attempt, cipher, packet));
  }

  stop(reason = "local_stop"): void {
    const attempt = this.#attempt;
    // Cleared first, so that work still waiting sees its attempt is over and the state reported
    // below has no platform.
    this.#attempt = null;
    clearInterval(attempt?.timer);
    if (attempt) void this.#sayGoodbye(attempt);
    this.#update("idle", reason);
    if (attempt?.session) this.#revoke(attempt.session, reason);
  }

  #begin(): Attempt {
    return {
      challenge: "",
      early: [],
      incoming: new OrderedWork(MAX_INCOMING),
      outgoing: new OrderedWork(MAX_OUTGOING),
      pointer: null,
      timer: setInterval(() => this.#tick(), TICK_MS),
      lastPeer: 0,
      lastPoll: -Infinity,
      lastBeat: -Infinity,
      lastPointer: -Infinity,
      polling: false,
    };
  }

  #tick(): void {
    const attempt = this.#attempt;
    if (!attempt) return;
    const now = performance.now();
    // Applies only with a cipher: while the other user is still deciding, `lastPeer` is 0 and
    // would look like a long silence.
    if (attempt.cipher && now - attempt.lastPeer >= WATCHDOG_MS) return this.stop("heartbeat_timeout");
    if (attempt.challenge && now - attempt.lastBeat >= HEARTBEAT_MS) this.#beat(attempt);
    if (attempt.pointer && now - attempt.lastPointer >= MOVE_MS) {
      const move = attempt.pointer;
      attempt.pointer = null;
      attempt.lastPointer = now;
      this.#transmit(attempt, move, "pointer");
    }
    // `lastPoll` starts at -Infinity, so the first tick after the session arrives polls at once.
    if (attempt.session && !attempt.polling && now - attempt.lastPoll >= POLL_MS) {
      attempt.lastPoll = now;
      void this.#poll(attempt, attempt.session.id);
    }
  }

  async #poll(attempt: Attempt, id: string): Promise<void> {
    // Stays true while connecting too, so that no second poll makes another cipher from the same
    // identity.
    attempt.polling = true;
    try {
      const session = await this.#around.api(`/${id}`, "GET");
      if (attempt !== this.#attempt) return;
      const isOver = session.state !== "pending" && session.state !== "active";
      if (isOver || isExpired(session)) return this.stop(session.state);
      if (session.state === "active" && attempt.identity) await this.#connect(attempt, session, attempt.identity);
    } catch {
      if (attempt === this.#attempt) this.stop("authorization_unavailable");
    } finally {
      attempt.polling = false;
    }
  }

  /** The user there has agreed. Control begins when that computer is heard. */
  async #connect(attempt: Attempt, session: RemoteControlSession, identity: RemoteControlIdentity): Promise<void> {
    const cipher = await createCipher(session, identity, "controller");
    // Nobody else holds this cipher yet, so an attempt that ended meanwhile has to dispose of it
    // here.
    if (attempt !== this.#attempt) return cipher.dispose();
    Object.assign(attempt, { session, cipher, identity: undefined, lastPeer: performance.now() });
    // The cipher must be set before this, or `receive` would put the packets back among the early
    // ones. Their sender was checked when they came, and at most 8 fit into the empty queue of 16.
    for (const packet of attempt.early.splice(0)) void this.receive(session.host_identity, packet);
  }

  async #open(attempt: Attempt, cipher: RemoteControlCipher, packet: Uint8Array): Promise<void> {
    if (attempt !== this.#attempt) return;
    try {
      const input = await cipher.open(packet);
      if (attempt !== this.#attempt) return;
      if (input.type === "stop") return this.stop("peer_stopped");
      // A host may send only stops and heartbeats. Anything else ends the attempt as an invalid
      // packet.
      if (input.type !== "heartbeat") throw new Error("invalid_host_input");
      attempt.challenge = input.challenge;
      attempt.lastPeer = performance.now();
      if (this.#state !== "active") this.#update("active");
      // Answers with the new challenge at once instead of waiting for the heartbeat interval.
      this.#beat(attempt);
    } catch (error) {
      // A repeated packet is ignored and does not count as a sign of life; any other failure ends
      // the attempt.
      if (attempt === this.#attempt && messageOf(error) !== PACKET_REPLAY) this.stop("invalid_packet");
    }
  }

  #beat(attempt: Attempt): void {
    attempt.lastBeat = performance.now();
    this.#transmit(attempt, { type: "heartbeat", challenge: attempt.challenge });
  }

  #transmit(attempt: Attempt, input: RemoteControlInput, stream: Stream = "reliable"): void {
    const { cipher, challenge, outgoing } = attempt;
    if (!cipher) return;
    if (outgoing.isFull) return this.stop("congestion");
    // Measures the wait in the queue: input whose turn comes after 300 ms is not sent, and the
    // attempt ends as `transport_failed`.
    const handedOver = performance.now();
    void outgoing.add(async () => {
      if (attempt !== this.#attempt) return;
      try {
        if (performance.now() - handedOver > MAX_DELAY_MS) throw new Error("delayed_input");
        const packet = await cipher.seal({ ...input, challenge }, stream);
        // Sealing takes time as well, so the attempt is compared once more before anything leaves.
        if (attempt === this.#attempt) await this.#around.send(packet, stream === "reliable");
      } catch {
        if (attempt === this.#attempt) this.stop("transport_failed");
      }
    });
  }

  /**
   * Goes around the outgoing queue, whose work gives up once the attempt is no longer current.
   * Without a challenge nothing is sent, but the cipher is disposed of either way, and only after
   * the packet has been dealt with.
   */
  async #sayGoodbye({ cipher, challenge }: Attempt): Promise<void> {
    try {
      const packet = challenge && (await cipher?.seal({ type: "stop", challenge }));
      if (packet) await this.#around.send(packet, true);
    } catch {
      // Then that computer learns it from the server, or from the silence.
    } finally {
      cipher?.dispose();
    }
  }

  #update(state: RemoteControlControllerState["state"], reason = ""): void {
    this.#state = state;
    this.#around.onState({ state, reason, platform: this.#attempt?.session?.host_platform ?? "" });
  }

  #revoke({ id }: RemoteControlSession, reason: string): void {
    // The session is already over on this side, so a failed call changes nothing here.
    this.#around.api(`/${id}/revoke`, "POST", { reason }).catch(() => {});
  }
}
