import { messageOf } from "../../shared/untrusted.ts";
import { type Sender, trustedMainSender } from "../bridge/senderTrust.ts";
import type { HostState } from "../hostState.ts";
import { ensureDesktopServerIdentity } from "../servers/serverIdentity.ts";

/** A failure reaches the page as one of the room error codes. */
export async function handleRoomRequest(host: HostState, event: Sender, action: unknown): Promise<unknown> {
  if (!trustedMainSender(host, event)) throw new Error("untrusted_room_request");
  if (action === "enter") return enterRoomMode(host);
  if (action !== "capabilities") throw new Error("room_mode_disabled");
  try {
    return await roomModeCapabilities(host);
  } catch (cause) {
    host.log.warn("[desktop] room mode capabilities unavailable", { error: messageOf(cause) });
    throw new Error("room_unavailable", { cause });
  }
}

/** This host has no room device, and a computer that restarted in room mode without one could never leave it. */
function enterRoomMode(host: HostState): never {
  const isBusy = host.profile.roomModeActive || host.lastKnownCallPresence !== null;
  throw new Error(isBusy ? "leave_before_room_mode" : "room_mode_disabled");
}

async function roomModeCapabilities(host: HostState): Promise<unknown> {
  await ensureDesktopServerIdentity(host);
  const response = await host.fetch(`${host.profile.apiOrigin}/v1/room-devices/capabilities`, {
    credentials: "omit",
    redirect: "error",
    signal: AbortSignal.timeout(5000),
  });
  return response.ok ? response.json() : { enabled: false };
}
