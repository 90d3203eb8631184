import type { DesktopBridge } from "../../../shared/desktop/bridge.ts";
import type { RoomActions } from "../../../shared/rooms/roomBridge.ts";
import { desktopBridge } from "../../core/desktop/bridge.ts";

/** Null in a browser, and with a host that knows no meeting rooms. */
export function getDesktopRoomBridge(): DesktopBridge["room"] | null {
  return desktopBridge()?.room ?? null;
}

/** Everything that the screens of a room's computer ask. The host decides; the page never talks to the server. */
export async function roomBridgeRequest<Action extends keyof RoomActions>(
  action: Action,
  input?: RoomActions[Action][0],
): Promise<RoomActions[Action][1]> {
  const room = getDesktopRoomBridge();
  if (!room?.active) throw new Error("room_mode_disabled");
  return (await room.request(action, input)) as RoomActions[Action][1];
}
