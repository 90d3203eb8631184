/*
 * Ties one page's socket to its two media connections and to its room. Messages from the socket
 * join a chain of promises and are handled one after another, most of them by the uplink or the
 * downlink, and replies go back over the same socket in binary form. Data that the page publishes
 * comes in through the uplink, is stamped with this member's identity and is handed to the other
 * members. Joining opens the downlink, then enters the room, then negotiates; leaving closes both
 * connections and the socket.
 */
import {
  ClientConfigSetting,
  DataPacket,
  DisconnectReason,
  SignalRequest,
  SignalResponse,
  type UpdateSubscription,
} from "@livekit/protocol";
import type { WebSocket } from "ws";
import type { MediaPermissions } from "../mediaTokens.ts";
import { CODECS } from "./codecs.ts";
import { Downlink } from "./Downlink.ts";
import type { ChannelLabel } from "./Link.ts";
import { type Entrant, Member } from "./Member.ts";
import type { Rooms } from "./Room.ts";
import type { Signal } from "./signals.ts";
import type { Track } from "./Track.ts";
import { Uplink } from "./Uplink.ts";

const LOST_AFTER_MS = 10_000;
/** Pages ask every few seconds whether anyone answers. */
const PING_TIMEOUT_S = 15;

/** A member with a page: its socket, the connection on which it sends and the one on which it receives. */
export class PageMember extends Member {
  /** The share of media packets that are lost on purpose. */
  lossShare = 0;
  readonly #socket: WebSocket;
  readonly #autoSubscribe: boolean;
  readonly #uplink = new Uplink(this, (label, bytes) => this.#relayData(label, bytes));
  readonly #downlink = new Downlink(this);
  /**
   * The tail of the queue. It must never stay rejected, or the steps chained to it later would be
   * skipped.
   */
  #work: Promise<unknown> = Promise.resolve();
  #askedAt = performance.now();

  constructor(rooms: Rooms, entrant: Entrant, socket: WebSocket, autoSubscribe: boolean) {
    super(rooms, entrant);
    this.#socket = socket;
    this.#autoSubscribe = autoSubscribe;
  }

  override get isLost(): boolean {
    // A track that is muted or has not brought a packet yet may be silent without the page being
    // lost.
    const tracks = [...this.tracks].filter(({ info, packets }) => packets > 0 && !info.muted);
    const now = performance.now();
    // Who only listens sends nothing but questions.
    if (tracks.length === 0) return now - this.#askedAt > PING_TIMEOUT_S * 1000;
    // Requests do not count here: if the last media came 10,500 ms ago, the page is lost even if
    // it asked something a second ago.
    return now - this.#uplink.heardAt > LOST_AFTER_MS;
  }

  join(): void {
    // Requests that arrive while the downlink is opening queue up behind this step, so they are
    // handled after the page has entered.
    this.#inTurn(async () => {
      await this.#downlink.open();
      this.enter(() => this.#welcome());
      this.#downlink.negotiate();
    });
    this.#socket.on("message", (bytes: Buffer) => {
      // Noted on arrival and not when its turn comes, so that a slow step ahead of it does not
      // make a listener look lost.
      this.#askedAt = performance.now();
      // Parsing belongs to the step, so bytes that are no valid request end in the catch of
      // #inTurn and not as an exception in the socket's listener.
      this.#inTurn(() => this.#handle(SignalRequest.fromBinary(bytes)));
    });
    this.#socket.on("close", () => this.#inTurn(() => this.leave()));
  }

  send(message: Signal): void {
    this.#socket.send(new SignalResponse({ message }).toBinary());
  }

  sendData(label: ChannelLabel, bytes: Uint8Array): void {
    this.#downlink.sendData(label, bytes);
  }

  notice(track: Track): void {
    if (this.#autoSubscribe) this.#subscribe(track);
  }

  unsubscribe(track: Track): void {
    this.#downlink.remove(track);
  }

  losesPacket(): boolean {
    return this.lossShare > 0 && Math.random() < this.lossShare;
  }

  setPermissions(changes: MediaPermissions): void {
    // Object.assign changes the member's own permissions in place and returns them, so what a
    // change leaves out keeps its value.
    const { canPublish, canSubscribe } = Object.assign(this.permissions, changes);
    if (!canPublish) for (const track of this.tracks) this.takeOffAir(track);
    for (const track of this.tracksOfOthers()) {
      // Without automatic subscription this does nothing, and a page that regains the right has to
      // ask for its tracks again.
      if (canSubscribe) this.notice(track);
      else this.unsubscribe(track);
    }
    this.announce([...this.room.members]);
  }

  cutSocket(): void {
    // Drops the connection without a closing handshake. The close event that follows makes the
    // member leave.
    this.#socket.terminate();
  }

  cutMedia(): void {
    this.#uplink.close();
    this.#downlink.close();
  }

  override leave(reason?: DisconnectReason): void {
    super.leave(reason);
    this.cutMedia();
    this.#socket.close();
  }

  /** Requests are handled in their order, though some have to wait for the engine. */
  #inTurn(step: () => unknown): void {
    // The catch turns a failure into a fulfilled promise, so later steps still run, and #handle
    // checks for itself whether the member is still present.
    this.#work = this.#work.then(step).catch((error: unknown) => {
      console.error(`The media server gives up on ${this.identity}`, error);
      this.kick(DisconnectReason.STATE_MISMATCH);
    });
  }

  #welcome(): void {
    this.send({
      case: "join",
      value: {
        room: this.room.info,
        participant: this.info(),
        otherParticipants: this.others().map((member) => member.info()),
        serverInfo: { version: "1.8.0", protocol: 15 },
        subscriberPrimary: true,
        // Makes the page's first offer carry its data channels. Otherwise they come with its first message, and the
        // engine, having waited 37 s for them, closes the whole connection.
        fastPublish: true,
        pingInterval: 5,
        pingTimeout: PING_TIMEOUT_S,
        enabledPublishCodecs: Object.values(CODECS).map(({ mime }) => ({ mime })),
        clientConfiguration: { resumeConnection: ClientConfigSetting.DISABLED },
      },
    });
  }

  async #handle({ message }: SignalRequest): Promise<void> {
    // The member may have left while the request waited for its turn.
    if (!this.isPresent) return;
    switch (message.case) {
      case "offer":
        return this.#uplink.answer(message.value);
      case "answer":
        return this.#downlink.acceptAnswer(message.value.sdp);
      case "addTrack":
        return this.#uplink.expect(message.value);
      case "mute":
        return this.#uplink.setMuted(message.value);
      case "subscription":
        return this.#changeSubscriptions(message.value);
      case "trackSetting":
        return this.#downlink.setWishes(message.value);
      case "pingReq": {
        const value = { lastPingTimestamp: message.value.timestamp, timestamp: BigInt(Date.now()) };
        return this.send({ case: "pongResp", value });
      }
      case "leave":
        return this.leave(DisconnectReason.CLIENT_INITIATED);
    }
  }

  #changeSubscriptions({ trackSids, subscribe }: UpdateSubscription): void {
    for (const track of this.tracksOfOthers()) {
      if (!trackSids.includes(track.info.sid)) continue;
      if (subscribe) this.#subscribe(track);
      else this.unsubscribe(track);
    }
  }

  #subscribe(track: Track): void {
    // Checked here because both automatic and requested subscriptions come this way.
    if (this.permissions.canSubscribe) this.#downlink.add(track);
  }

  #relayData(label: ChannelLabel, bytes: Uint8Array): void {
    const packet = DataPacket.fromBinary(bytes);
    if (!this.permissions.canPublishData || packet.value.case !== "user") return;
    // Whatever the page claims to be.
    const sender = { participantIdentity: this.identity, participantSid: this.sid };
    // The content is the same object that sits inside the packet, so overwriting its sender also
    // changes what toBinary writes in the next step.
    const content = Object.assign(packet.value.value, sender);
    const stamped = Object.assign(packet, sender).toBinary();
    // Pages name the addressees in either list.
    const addressees = [...packet.destinationIdentities, ...content.destinationIdentities];
    for (const member of this.others()) {
      // Without addressees the data goes to everyone but the sender. An addressee who is not in
      // the room is passed over.
      if (addressees.length === 0 || addressees.includes(member.identity)) member.sendData(label, stamped);
    }
  }
}
