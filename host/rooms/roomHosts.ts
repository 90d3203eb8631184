import type { Rectangle } from "electron";
import type { RemoteControlSupport } from "../../shared/desktop/bridge.ts";

// What the rest of the host asks of a meeting-room device and of remote control. A host that has neither holds null
// for them, and every place that calls them then does nothing.

export interface RoomDeviceHost {
  /** Somebody in the room has agreed to camera and microphone, and that consent still holds. */
  canCapture(): boolean;
  close(): void;
}

export type RemoteControlStopReason =
  | "auth_changed"
  | "local_stop"
  | "permission_prompt"
  | "screen_changed"
  | "sharing_stopped";

/** None of these rejects. */
export interface RemoteControlHost {
  /** No context ends hosting. */
  updateContext(context: unknown): Promise<RemoteControlSupport>;
  receive(sender: unknown, bytes: unknown): Promise<void>;
  stop(reason: RemoteControlStopReason): Promise<void>;
}

/** The whole screen that was last shared. A single window can never be controlled. */
export interface RemoteControlCapture {
  kind: "screen";
  displayId: string;
  bounds: Rectangle;
}
