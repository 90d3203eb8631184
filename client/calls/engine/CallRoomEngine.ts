import type { Room } from "livekit-client";
import { shallow } from "zustand/vanilla/shallow";
import { isDesktop } from "../../core/desktop/bridge.ts";
import { type CallRoomParts, createCallRoomParts } from "./callRoomParts.ts";
import { type CallFacts, callFactsOf } from "./room/callFacts.ts";
import { logCallStep } from "./room/callLog.ts";
import type { CallRoomHandle, CallRoomInput, ParticipantUpdate, RoomConnectionState } from "./room/CallRoomHandle.ts";
import { callKeyOf, openCallRooms } from "./room/callRoomRegistry.ts";
import type { EngineHost, EnginePart, MediaErrorSource } from "./room/EnginePart.ts";
import { isJoinedToCallRoom } from "./room/joinRules.ts";
import { RoomConnection } from "./room/RoomConnection.ts";
import { isDisconnected } from "./room/roomState.ts";

/**
 * "new": made by a render that may yet be thrown away, so nothing has started. "parked": its view has gone, and the
 * next may take over. "closed": none did. "released": the user left, and no record can bring the room back.
 */
type Life = "new" | "held" | "parked" | "closed" | "released";

const DESKTOP_PARKING_MS = 5000;
/** There is room for one sentence, and whoever is not heard has to know that first. */
const ERRORS_BY_WEIGHT: readonly MediaErrorSource[] = ["room", "microphone", "devices", "camera", "screen"];

/** This device's media in one call: the connection, the parts around it, and the handle that views draw from. */
export class CallRoomEngine implements EngineHost {
  input: CallRoomInput;
  facts: CallFacts;

  readonly #key: string;
  readonly #connection: RoomConnection;
  readonly #parts: CallRoomParts;
  readonly #listeners = new Set<() => void>();
  #handle: CallRoomHandle;
  #life: Life = "new";
  #views = 0;
  #parkingTimer: ReturnType<typeof setTimeout> | undefined;
  readonly #errors = new Map<MediaErrorSource, string>();
  #usedResumeKey: string | undefined;
  #isStale = false;
  #isSyncing = false;

  /** The engine that already serves this call on this page, or a new one. */
  static for(input: CallRoomInput): CallRoomEngine {
    const key = callKeyOf(input.call.id, input.currentUserId, input.currentDeviceId);
    const open = openCallRooms.get(key);
    return open instanceof CallRoomEngine ? open : new CallRoomEngine(key, input);
  }

  private constructor(key: string, input: CallRoomInput) {
    this.#key = key;
    this.input = input;
    this.facts = callFactsOf(input);
    this.#connection = new RoomConnection(this, this.#tellParts);
    this.#parts = createCallRoomParts(this);
    this.#handle = this.#readHandle();
  }

  readonly getHandle = (): CallRoomHandle => this.#handle;

  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  };

  update(input: CallRoomInput): void {
    // A view is redrawn whenever somebody starts to speak, and has nothing new to tell then.
    if (shallow(input, this.input)) return;
    this.input = input;
    this.facts = callFactsOf(input, this.facts);
    this.#sync();
  }

  /** A view takes the engine into use. Gives the way to let go of it. */
  hold(): () => void {
    this.#views++;
    if (this.#life === "parked") logCallStep(this.input.call.id, "connect-room:reuse");
    if (this.#life !== "released") {
      clearTimeout(this.#parkingTimer);
      openCallRooms.set(this.#key, this);
      this.#life = "held";
      this.#sync();
    }
    return () => {
      if (--this.#views === 0 && this.#life === "held") this.#park();
    };
  }

  closeIfParked(): void {
    if (this.#life === "parked") this.#end("closed");
  }

  release(): void {
    this.#end("released");
  }

  get joined(): boolean {
    if (this.#life === "closed" || this.#life === "released") return false;
    const { call, currentUserId, currentDeviceId } = this.input;
    return isJoinedToCallRoom({
      call,
      currentUserId,
      currentDeviceId,
      ownEndpoint: this.facts.selfParticipant,
      roomState: this.roomState,
      holdsRoom: this.room !== null,
    });
  }

  get address(): string {
    return this.#connection.address;
  }

  get room(): Room | null {
    return this.#connection.room;
  }

  get roomState(): RoomConnectionState {
    return this.#connection.state;
  }

  changed(): void {
    if (this.#isStale) return;
    this.#isStale = true;
    queueMicrotask(() => {
      if (this.#isStale) this.#sync();
    });
  }

  showError(source: MediaErrorSource, message: string): void {
    this.#errors.set(source, message);
    this.changed();
  }

  clearError(source?: MediaErrorSource): void {
    if (this.#errors.size === 0) return;
    const cleared = source ? [source] : ERRORS_BY_WEIGHT.filter((each) => each !== "room");
    for (const each of cleared) this.#errors.delete(each);
    this.changed();
  }

  report(update: ParticipantUpdate): void {
    // The tab that has the call speaks for the device.
    if (this.#connection.isInOtherTab) return;
    if (this.#life === "held" || this.#life === "parked") this.input.onUpdateParticipant(update);
  }

  dismissResume(): void {
    const key = this.input.resumeMedia?.key;
    if (key === undefined || key === this.#usedResumeKey) return;
    this.#usedResumeKey = key;
    this.input.onResumeMediaApplied?.(key);
  }

  #park(): void {
    this.#life = "parked";
    const close = () => this.closeIfParked();
    if (isDesktop() && this.room && !isDisconnected(this.room))
      this.#parkingTimer = setTimeout(close, DESKTOP_PARKING_MS);
    // Long enough for a view that is mounted in the same commit to take over.
    else queueMicrotask(close);
  }

  #end(life: "closed" | "released"): void {
    clearTimeout(this.#parkingTimer);
    if (openCallRooms.get(this.#key) === this) openCallRooms.delete(this.#key);
    this.#life = life;
    this.#sync();
  }

  #sync(): void {
    this.#isStale = true;
    if (this.#isSyncing) return;
    this.#isSyncing = true;
    try {
      while (this.#isStale) {
        this.#isStale = false;
        if (this.#life === "new") break;
        // With no view to say so, no new room may be opened.
        if (this.#life !== "parked") this.#connection.sync();
        this.#offerResume();
        this.#tellParts((part) => part.sync?.());
      }
    } finally {
      this.#isSyncing = false;
    }
    const handle = this.#readHandle();
    if (shallow(handle, this.#handle)) return;
    this.#handle = handle;
    for (const listener of this.#listeners) listener();
  }

  /** While the room still connects: what is about to come on must not look off, and the user can prevent it. */
  #offerResume(): void {
    const { resumeMedia, call } = this.input;
    if (!resumeMedia || resumeMedia.key === this.#usedResumeKey) return;
    if (!this.facts.conference || call.presentation_only || !this.room) return;
    this.#tellParts((part) => part.resume?.(resumeMedia));
    this.dismissResume();
  }

  /** One part's fault must not keep the next from stopping its capture. */
  readonly #tellParts = (tell: (part: EnginePart) => void): void => {
    for (const part of this.#parts.all) {
      try {
        tell(part);
      } catch (error) {
        queueMicrotask(() => {
          throw error;
        });
      }
    }
  };

  #readHandle(): CallRoomHandle {
    return {
      joined: this.joined,
      annotationRoom: this.room,
      selfParticipant: this.facts.selfParticipant,
      remoteParticipants: this.facts.remoteParticipants,
      roomState: this.roomState,
      isInOtherTab: this.#connection.isInOtherTab,
      mediaError: ERRORS_BY_WEIGHT.map((source) => this.#errors.get(source)).find(Boolean) ?? "",
      retryConnection: this.#connection.retry,
      ...this.#parts.fields(),
    };
  }
}
