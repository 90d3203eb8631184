/*
 * Connects one shared screen in a LiveKit room with the two ends of remote control. Elsewhere than
 * on the sharing computer it owns a controller and asks the host every second whether control is
 * possible; on that computer it passes packets between the room and the desktop bridge instead.
 * Both roles share one topic, where readable capability messages travel beside session packets.
 * Everything that changes is merged into one status, which is reported only when a value differs
 * and the run is still current. A broken connection ends control on either side.
 */
import { type Room, RoomEvent } from "livekit-client";
import { desktopBridge, subscribeDesktopEvents } from "../../core/desktop/bridge.ts";
import type { RemoteControlContext } from "../../../shared/desktop/bridge.ts";
import type { RemoteControlHostEvent } from "../../../shared/remoteControl/hostEvents.ts";
import type { UserInput } from "../../../shared/remoteControl/inputs.ts";
import {
  MAX_PACKET_BYTES,
  type RemoteControlCapabilityMessage,
  TOPIC,
  VERSION,
} from "../../../shared/remoteControl/packets.ts";
import { isRecord } from "../../../shared/untrusted.ts";
import { every } from "../engine/room/Reaction.ts";
import { isRoomConnected } from "../engine/room/roomState.ts";
import { RoomRun } from "../engine/room/RoomRun.ts";
import {
  type ControllerSurroundings,
  initialControllerState,
  RemoteControlController,
  type RemoteControlControllerState,
} from "./RemoteControlController.ts";

export interface RemoteControlStatus extends RemoteControlControllerState {
  /** The computer that shares its screen can be controlled, and from this device. */
  available: boolean;
  /** Somebody controls this computer. */
  hosting: boolean;
}

export interface ControlledScreen {
  room: Room;
  /** The running meeting. */
  contextId: string;
  hostIdentity: string;
  trackSid: string;
}

export interface LinkSurroundings extends Pick<ControllerSurroundings, "api"> {
  onStatus(status: RemoteControlStatus): void;
}

/**
 * State, reason and platform come from the controller, the other two from the link. On the sharing
 * computer the state therefore stays idle while `hosting` changes.
 */
export const initialStatus: RemoteControlStatus = { ...initialControllerState, available: false, hosting: false };

const PROBE_MS = 1000;
const ANSWER_LIFETIME_MS = 5000;

/** Joins one shared screen to remote control: on the computer that shares it to its host, elsewhere to a controller. */
export class RemoteControlLink {
  readonly #screen: ControlledScreen;
  readonly #around: LinkSurroundings;
  readonly #run: RoomRun;
  /** Null on the computer that shares its screen. */
  readonly #controller: RemoteControlController | null;
  #status = initialStatus;
  #probing = false;
  #isSupported = false;
  /**
   * At -Infinity no answer counts as recent, so the screen is unavailable until the first one
   * comes.
   */
  #lastAnswer = -Infinity;
  #controllerIdentity = "";

  constructor(screen: ControlledScreen, around: LinkSurroundings) {
    const { room, hostIdentity } = screen;
    this.#screen = screen;
    this.#around = around;
    this.#run = new RoomRun(room);
    // Must be set before `#listen` and `#probe`, which choose their role by whether it is null.
    this.#controller = room.localParticipant.identity === hostIdentity ? null : this.#createController();
    this.#listen();
    every(PROBE_MS, this.#run.signal, () => void this.#probe());
    // Must report nothing before the constructor returns, because `RemoteControlEnds` reads its
    // `link` constant in `onStatus`. The first probe keeps to this: its `available: false` equals
    // the initial status, and a failure is dealt with only after a wait.
    void this.#probe();
  }

  request(): void {
    if (this.#status.available) void this.#controller?.request();
  }

  /** On either side. */
  stop(): void {
    this.#controller?.stop();
    if (!this.#controller)
      desktopBridge()
        ?.remoteControlStop()
        .catch(() => {});
  }

  /**
   * A field and not a method, so that it stays the same function for the life of the link and
   * keeps its `this` when handed to the input layer.
   */
  readonly send = (input: UserInput): void => this.#controller?.send(input);

  close(): void {
    // The run ends before the controller stops, since `#update` reports only while the run is
    // current.
    this.#run.end();
    this.#controller?.stop("context_changed");
    this.#endHosting();
  }

  #createController(): RemoteControlController {
    const { contextId, hostIdentity, trackSid } = this.#screen;
    return new RemoteControlController({
      binding: { context_type: "conference", context_id: contextId, host_identity: hostIdentity, track_sid: trackSid },
      api: this.#around.api,
      send: (packet, reliable) => this.#publish(packet, hostIdentity, reliable),
      onState: (state) => this.#update(state),
    });
  }

  #listen(): void {
    const run = this.#run;
    run.on(RoomEvent.DataReceived, (payload, sender, _kind, topic) => {
      // Messages without a known sender are dropped, because all further decisions rest on who
      // sent them.
      if (topic === TOPIC && sender && payload.length <= MAX_PACKET_BYTES) void this.#hear(sender.identity, payload);
    });
    run.on(RoomEvent.Disconnected, () => this.#interrupt());
    run.on(RoomEvent.ConnectionStateChanged, () => isRoomConnected(run.room) || this.#interrupt());
    run.on(RoomEvent.ParticipantDisconnected, ({ identity }) => {
      // On the sharing computer this also notices that the controlling participant has left.
      // Others may come and go without effect.
      if (identity === this.#screen.hostIdentity || identity === this.#controllerIdentity) this.#interrupt();
    });
    // Only the sharing computer listens to its desktop host; the subscription ends with the run.
    if (this.#controller) return;
    const unsubscribe = subscribeDesktopEvents((event) => {
      if (event.channel === "remote-control") void this.#obeyHost(event.payload);
    });
    run.signal.addEventListener("abort", unsubscribe, { once: true });
  }

  /** Asks whether that computer can be controlled, or tells the own host what is shared and where. */
  async #probe(): Promise<void> {
    // A probe that takes longer than a second is not joined by another. The flag is cleared
    // without `finally`, because `#attempt` catches what the work throws.
    if (this.#probing) return;
    this.#probing = true;
    await this.#attempt(async () => {
      if (!this.#controller) {
        const support = await desktopBridge()?.remoteControlContext(this.#context());
        this.#isSupported = support?.supported === true;
        return;
      }
      // One lost answer does no harm: with a query every second, about five have to go unanswered
      // before the offer is withdrawn.
      if (performance.now() - this.#lastAnswer > ANSWER_LIFETIME_MS) this.#update({ available: false });
      // The `false` has no meaning in a query; the receiver reads `supported` only in an answer.
      await this.#say("capability-query", this.#screen.hostIdentity, false);
    });
    this.#probing = false;
  }

  #context(): RemoteControlContext {
    const { room, contextId, hostIdentity, trackSid } = this.#screen;
    return {
      enabled: true,
      connected: isRoomConnected(room),
      context_type: "conference",
      context_id: contextId,
      identity: hostIdentity,
      track_sid: trackSid,
    };
  }

  async #hear(sender: string, payload: Uint8Array): Promise<void> {
    let message: unknown;
    try {
      message = JSON.parse(new TextDecoder().decode(payload));
    } catch {
      // Session packets have to be JSON too: what cannot be parsed reaches neither the controller
      // nor the desktop host.
      return;
    }
    const isTalk = isRecord(message) && (message.kind === "capability-query" || message.kind === "capability");
    if (isTalk) return this.#hearTalk(sender, message as object as RemoteControlCapabilityMessage);
    // The raw bytes are passed on and not the parsed message, since opening them is up to the
    // cipher.
    if (this.#controller) return this.#controller.receive(sender, payload);
    await this.#attempt(() => desktopBridge()?.remoteControlPacket({ sender, bytes: [...payload] }));
  }

  async #hearTalk(sender: string, { kind, version, trackSid, supported }: RemoteControlCapabilityMessage) {
    // The fields were cast and not checked, so they are compared strictly. An answer about an
    // earlier track must not make this one available.
    if (version !== VERSION || trackSid !== this.#screen.trackSid) return;
    if (!this.#controller) {
      // Answers a query from any participant, with what the last probe learned from the desktop
      // host.
      if (kind === "capability-query") await this.#attempt(() => this.#say("capability", sender, this.#isSupported));
    } else if (kind === "capability" && sender === this.#screen.hostIdentity) {
      this.#lastAnswer = performance.now();
      // Availability also needs a precise pointer on this device, so a phone with only a touch
      // screen gets no offer.
      this.#update({ available: supported === true && hasFinePointer() });
    }
  }

  async #obeyHost(event: RemoteControlHostEvent): Promise<void> {
    if (event.kind === "state") return this.#update({ hosting: event.state === "active" });
    // Remembered so that `#listen` can interrupt when this participant leaves the room.
    this.#controllerIdentity = event.destination;
    await this.#attempt(() => this.#publish(Uint8Array.from(event.bytes), event.destination, event.reliable));
  }

  #say(kind: RemoteControlCapabilityMessage["kind"], to: string, supported: boolean): Promise<void> {
    const message: RemoteControlCapabilityMessage = {
      kind,
      version: VERSION,
      trackSid: this.#screen.trackSid,
      supported,
    };
    return this.#publish(new TextEncoder().encode(JSON.stringify(message)), to, true);
  }

  async #publish(payload: Uint8Array, to: string, reliable: boolean): Promise<void> {
    const { room } = this.#screen;
    // Thrown and not ignored, so that the caller reacts: `#attempt` interrupts, and the controller
    // ends its session with `transport_failed`.
    if (!isRoomConnected(room)) throw new Error("disconnected");
    const data = payload as Uint8Array<ArrayBuffer>;
    // Addressed to one participant; without a destination the whole room would receive it.
    await room.localParticipant.publishData(data, { topic: TOPIC, reliable, destinationIdentities: [to] });
  }

  async #attempt(work: () => unknown): Promise<void> {
    try {
      await work();
    } catch {
      // A failure that arrives after the link was closed is dropped.
      if (this.#run.isCurrent) this.#interrupt();
    }
  }

  /** Whatever broke, nobody may go on acting on a computer that no longer answers. */
  #interrupt(): void {
    // Stopping an idle controller would overwrite the reason why its last session ended.
    if (this.#status.state !== "idle") this.#controller?.stop("connection_interrupted");
    this.#endHosting();
    this.#update({ available: false, hosting: false });
  }

  /**
   * Withdraws the shared screen from the desktop host. While the run lasts, the next probe hands
   * over the context again, with its current connection state.
   */
  #endHosting(): void {
    if (!this.#controller)
      desktopBridge()
        ?.remoteControlContext(null)
        .catch(() => {});
  }

  #update(change: Partial<RemoteControlStatus>): void {
    const status = { ...this.#status, ...change };
    const isSame = (Object.keys(status) as (keyof RemoteControlStatus)[]).every(
      (name) => status[name] === this.#status[name],
    );
    // Stored even when it is not reported, so that later comparisons start from the latest values.
    this.#status = status;
    if (!isSame && this.#run.isCurrent) this.#around.onStatus(status);
  }
}

function hasFinePointer(): boolean {
  // True if at least one input device is precise, so a tablet with a mouse attached qualifies.
  return matchMedia("(any-pointer: fine)").matches;
}
