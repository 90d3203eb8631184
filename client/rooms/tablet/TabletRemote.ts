import { createStore } from "zustand/vanilla";
import type { RoomControllerState } from "../../../shared/rooms/roomRecords.ts";
import { secureUuid } from "../../core/requests/secureUuid.ts";
import { abortableDelay } from "../../core/scheduling/abortableDelay.ts";
import { readStored, writeStored } from "../../core/storage/webStorage.ts";
import { describeRoomError } from "../app/roomErrorTexts.ts";
import { roomControllerRequest, streamRoomControllerEvents } from "./roomControllerRequests.ts";

interface TabletState {
  /** Empty until the tablet is paired. */
  credential: string;
  /** Somebody at the room's computer has let this tablet in. */
  isConfirmed: boolean;
  /** As the room was last heard of. */
  room: RoomControllerState | null;
  connected: boolean;
  busy: boolean;
  error: string;
}

const CREDENTIAL_KEY = "velmo.room-controller.v1";
const CONFIRMATION_PAUSE_MS = 2000;
const REOPEN_PAUSE_MS = 3000;

/** A tablet that steers a room: it sends wishes, and shows what has become of them. */
export class TabletRemote {
  readonly store = createStore<TabletState>(() => ({
    credential: readStored(CREDENTIAL_KEY) ?? "",
    isConfirmed: false,
    room: null,
    connected: false,
    busy: false,
    error: "",
  }));

  async pair(code: string, name: string): Promise<boolean> {
    return this.#run(async () => {
      const { credential } = await roomControllerRequest<{ credential: string }>("", "pair", { code, name });
      writeStored(CREDENTIAL_KEY, credential);
      this.store.setState({ credential });
    });
  }

  forget(): void {
    writeStored(CREDENTIAL_KEY, null);
    this.store.setState({ credential: "", isConfirmed: false, room: null, connected: false, error: "" });
  }

  /** Waits to be let in, then follows the room until the signal. */
  async follow(credential: string, signal: AbortSignal): Promise<void> {
    try {
      while (!(await this.#isLetIn(credential, signal))) await abortableDelay(CONFIRMATION_PAUSE_MS, signal);
      for (;;) {
        await this.#listen(credential, signal);
        await abortableDelay(REOPEN_PAUSE_MS, signal);
      }
    } catch (error) {
      if (!signal.aborted) throw error;
    }
  }

  /** `input` says which participation it is meant for; without one there is nothing to change. */
  async act(action: string, input: object): Promise<void> {
    const { credential, room } = this.store.getState();
    const request_key = secureUuid();
    await this.#run(async () => {
      if (action === "request") return roomControllerRequest(credential, "request", { ...input, request_key });
      const room_id = room?.participant?.room_id;
      if (!room_id) return;
      await roomControllerRequest(credential, "mutations", { ...input, request_key, room_id, action });
    });
  }

  async #isLetIn(credential: string, signal: AbortSignal): Promise<boolean> {
    const outcome = await roomControllerRequest<{ confirmed: boolean }>(credential, "pairing-status").then(
      ({ confirmed }) => ({ isConfirmed: confirmed, error: "" }),
      (error: unknown) => ({ connected: false, error: describeRoomError(error) }),
    );
    signal.throwIfAborted();
    this.store.setState(outcome);
    return "isConfirmed" in outcome && outcome.isConfirmed;
  }

  async #listen(credential: string, signal: AbortSignal): Promise<void> {
    let error = "";
    try {
      await streamRoomControllerEvents(credential, signal, (room) =>
        this.store.setState({ room, connected: true, error: "" }),
      );
    } catch (failure) {
      error = describeRoomError(failure);
    }
    signal.throwIfAborted();
    this.store.setState({ connected: false, ...(error && { error }) });
  }

  async #run(work: () => Promise<unknown>): Promise<boolean> {
    this.store.setState({ busy: true, error: "" });
    try {
      await work();
      return true;
    } catch (error) {
      this.store.setState({ error: describeRoomError(error) });
      return false;
    } finally {
      this.store.setState({ busy: false });
    }
  }
}
