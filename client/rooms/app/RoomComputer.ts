import { createStore } from "zustand/vanilla";
import type { RoomActions, RoomControlAction, RoomSnapshot } from "../../../shared/rooms/roomBridge.ts";
import type { RoomCommand, RoomParticipant } from "../../../shared/rooms/roomRecords.ts";
import { subscribeDesktopEvents } from "../../core/desktop/bridge.ts";
import { describeRoomError } from "./roomErrorTexts.ts";
import { roomBridgeRequest } from "./roomHost.ts";

interface RoomComputerState {
  /** Null until the host has told it. */
  snapshot: RoomSnapshot | null;
  error: string;
  busy: boolean;
  /** Somebody here has left the meeting, which goes from the screen before the host has answered. */
  isLeaving: boolean;
}

/** What somebody at the computer does, as opposed to what the page does by itself. */
type LocalAction = RoomControlAction | "enroll" | "exit-unenrolled" | "reset-revoked";

/** The page's side of the room's computer: it shows what the host says, and passes wishes on to it. */
export class RoomComputer {
  readonly store = createStore<RoomComputerState>(() => ({
    snapshot: null,
    error: "",
    busy: false,
    isLeaving: false,
  }));
  readonly #running: LocalAction[] = [];
  readonly #handled = new Set<number>();
  #isCommanding = false;

  /** Gives the way to stop following the host. */
  follow(): () => void {
    let isOpen = true;
    const stop = subscribeDesktopEvents((event) => {
      if (isOpen && event.channel === "room-mode") this.#take(event.payload);
    });
    roomBridgeRequest("state").then(
      // An event that came meanwhile is newer.
      (snapshot) => isOpen && !this.store.getState().snapshot && this.#take(snapshot),
      (error: unknown) => isOpen && this.fail(error),
    );
    return () => {
      isOpen = false;
      stop();
    };
  }

  /** Tells whether it was done. A failure stands on the page until the next action. */
  async act<Action extends LocalAction>(action: Action, input?: RoomActions[Action][0]): Promise<boolean> {
    const { store } = this;
    // The button stays, so that a leave that failed can be repeated. A double press would fail for being out already.
    if (action === "leave" && this.#running.includes(action)) return false;
    this.#running.push(action);
    store.setState({ busy: true, error: "", ...(action === "leave" && { isLeaving: true }) });
    const epoch = { intent_epoch: store.getState().snapshot?.captureEpoch };
    try {
      await roomBridgeRequest(action, Object.assign({}, input, epoch));
      if (action === "accept") store.setState({ isLeaving: false });
      return true;
    } catch (error) {
      this.fail(error);
      return false;
    } finally {
      this.#running.splice(this.#running.indexOf(action), 1);
      store.setState({ busy: this.#running.length > 0 });
    }
  }

  fail(error: unknown): void {
    this.store.setState({ error: describeRoomError(error) });
  }

  /** Only once nothing is captured any more. Without it the host ends the page. */
  confirmPause(epoch: number): void {
    roomBridgeRequest("capture-stopped", { epoch }).catch(ignore);
  }

  #take(snapshot: RoomSnapshot): void {
    this.store.setState({ snapshot });
    void this.#carryOutCommands();
  }

  /** What tablets ask for, one after another. Each is acknowledged once, even when it came too late to be done. */
  async #carryOutCommands(): Promise<void> {
    if (this.#isCommanding) return;
    this.#isCommanding = true;
    for (let command = this.#nextCommand(); command; command = this.#nextCommand()) {
      const { id, action } = command;
      this.#handled.add(id);
      try {
        if (isRoomCommandCurrent(command, this.store.getState().snapshot?.participant))
          await roomBridgeRequest("command", { id });
        if (action === "accept") this.store.setState({ isLeaving: false });
      } catch (error) {
        this.fail(error);
      }
      await roomBridgeRequest("ack", { id }).catch(ignore);
    }
    this.#isCommanding = false;
  }

  #nextCommand(): RoomCommand | undefined {
    return this.store.getState().snapshot?.commands?.find(({ id }) => !this.#handled.has(id));
  }
}

/** The room has not changed since the tablet saw it. */
export function isRoomCommandCurrent(command: RoomCommand, participant: RoomParticipant | null | undefined): boolean {
  return (
    participant !== null &&
    participant !== undefined &&
    participant.state !== "stopping" &&
    participant.state !== "stopped" &&
    command.session_id === participant.session_id &&
    command.generation === participant.generation &&
    command.payload.revision === participant.revision
  );
}

function ignore(): void {
  // The host goes on by itself, and the next snapshot shows how.
}
