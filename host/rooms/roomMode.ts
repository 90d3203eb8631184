import { safeStorage, screen } from "electron";
import { asRecord, isOneOf, messageOf } from "../../shared/untrusted.ts";
import { type Sender, trustedMainSender } from "../bridge/senderTrust.ts";
import { atomicWrite } from "../files/atomicWrite.ts";
import type { HostState } from "../hostState.ts";
import { clearPageData } from "../pages/pageSessions.ts";
import { ensureDesktopServerIdentity } from "../servers/serverIdentity.ts";
import { isProtected } from "../session/passwordStore.ts";
import { endSession } from "../session/sessionStore.ts";
import { restart } from "../startup/restart.ts";
import { CAMERA_FAILURES } from "./cameraFailures.ts";
import type { RoomDeviceHost } from "./RoomDeviceHost.ts";
import type { RoomStore } from "./roomStore.ts";

/** What the page has a text for, or reacts to. */
const CODES = [
  "untrusted_room_request",
  "room_mode_disabled",
  "invalid_command",
  "invalid_configuration",
  "secure_storage_unavailable",
  "room_storage_unavailable",
  "room_runtime_unavailable",
  "room_conflict",
  "forbidden",
  "media_maintenance",
  "room_unavailable",
  "rate_limited",
  "local_acceptance_required",
  "configuration_approval_required",
  "leave_before_configuration",
  "already_enrolled",
  ...CAMERA_FAILURES,
  "stale_generation",
] as const;

const MAX_INPUT_CHARACTERS = 65_536;

/** A failure reaches the page as one of the codes above. */
export async function handleRoomRequest(
  host: HostState,
  event: Sender,
  action: unknown,
  input: unknown,
): Promise<unknown> {
  try {
    return await answer(host, event, action, input);
  } catch (cause) {
    const code = messageOf(cause);
    if (isOneOf(CODES, code)) throw new Error(code, { cause });
    host.log.warn("[desktop] meeting room request failed", { action, error: code });
    throw new Error("room_unavailable", { cause });
  }
}

async function answer(host: HostState, event: Sender, action: unknown, input: unknown): Promise<unknown> {
  if (!trustedMainSender(host, event)) throw new Error("untrusted_room_request");
  if (action === "capabilities") return roomModeCapabilities(host);
  if (action === "enter") return enterRoomMode(host);
  const { roomDeviceHost: device } = host;
  if (!device) throw new Error("room_mode_disabled");
  if (typeof action !== "string" || JSON.stringify(input ?? {}).length > MAX_INPUT_CHARACTERS) {
    throw new Error("invalid_command");
  }
  if (action === "displays") return listDisplays();
  if (action === "display") return { ok: moveToDisplay(host, device) };
  if (action === "exit-unenrolled") return leaveUnenrolled(host, device);
  const reply = await device.request(action, asRecord(input));
  if (action === "forget") leaveRoomMode(host);
  return reply;
}

/** Ends the personal sign-in on this computer and starts the application again as a meeting room. */
export async function enterRoomMode(host: HostState): Promise<void> {
  requireNoCall(host);
  if (!isProtected(safeStorage)) throw new Error("secure_storage_unavailable");
  const { enabled } = asRecord(await roomModeCapabilities(host));
  if (enabled !== true) throw new Error("room_mode_disabled");
  // One may have begun while the server was being asked.
  requireNoCall(host);
  await clearPageData();
  saveRoomMode(host, true);
  endSession(host);
  startOver(host);
}

function requireNoCall({ profile, lastKnownCallPresence }: HostState): void {
  if (profile.roomModeActive || lastKnownCallPresence !== null) throw new Error("leave_before_room_mode");
}

function saveRoomMode({ profile }: HostState, active: boolean): void {
  atomicWrite(profile.roomModeFile, JSON.stringify({ active }));
}

function startOver(host: HostState): void {
  // Restarting skips the steps of quitting, and must not look like a crash.
  host.desktopLifecycleReporter?.markClean();
  restart(host);
}

function leaveRoomMode(host: HostState): void {
  saveRoomMode(host, false);
  startOver(host);
}

function leaveUnenrolled(host: HostState, device: RoomDeviceHost): void {
  if (isRegistered(device.store)) throw new Error("invalid_command");
  device.close();
  device.store.clear();
  leaveRoomMode(host);
}

/** A file that nobody can read any more holds no registration. Without this the computer would stay a room for ever. */
function isRegistered(store: RoomStore): boolean {
  try {
    return store.read().roomId !== undefined;
  } catch (error) {
    if (messageOf(error) === "room_storage_unavailable") return false;
    throw error;
  }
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

function listDisplays(): { id: string; name: string }[] {
  return screen.getAllDisplays().map(({ id, label, size }) => ({
    id: String(id),
    name: label || `${size.width} × ${size.height}`,
  }));
}

function moveToDisplay({ mainWindow }: HostState, device: RoomDeviceHost): boolean {
  const { displayId } = device.store.read().config;
  const display = screen.getAllDisplays().find(({ id }) => String(id) === displayId);
  if (!display) return false;
  mainWindow?.setFullScreen(false);
  mainWindow?.setBounds(display.bounds);
  return true;
}
