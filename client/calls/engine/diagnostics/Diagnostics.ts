/*
 * Ties diagnostics sessions to the life of the engine's rooms. A session starts when its room is
 * created, fails with the connection error, and is finished when the room closes. The header is
 * filled in later with what the desktop host answers.
 */
import type { Room } from "livekit-client";
import { diagnosticsPolicyReader } from "../../../core/calls/diagnosticsBinding.ts";
import { clientKind } from "../../../core/desktop/bridge.ts";
import { clientPlatform, getDesktopState } from "../../../core/desktop/desktopState.ts";
import { secureUuid } from "../../../core/requests/secureUuid.ts";
import type { EngineHost, EnginePart } from "../room/EnginePart.ts";
import type { RoomRun } from "../room/RoomRun.ts";
import { CallDiagnosticsSession } from "./CallDiagnosticsSession.ts";
import { warmMediaConnection } from "./connectionWarmer.ts";
import { APP_VERSION_PATTERN, type BatchHeader, type DiagnosticsCallKind } from "./diagnosticsRecords.ts";
import { callDiagnosticsSender } from "./outbox/delivery.ts";

/** Gives every room of the call a diagnostics session. */
export class Diagnostics implements EnginePart {
  readonly #host: EngineHost;
  /**
   * Holds rooms weakly, so an entry here does not keep a closed room in memory.
   */
  readonly #sessions = new WeakMap<Room, CallDiagnosticsSession>();

  constructor(host: EngineHost) {
    this.#host = host;
  }

  roomCreated({ room }: RoomRun): void {
    const { input, facts, address } = this.#host;
    warmMediaConnection(address);
    this.#sessions.set(
      room,
      startCallDiagnosticsSession(room, input.call.id, facts.conference ? "conference" : "direct"),
    );
  }

  /**
   * Ends the session with the error's class, so the closing that follows changes nothing.
   */
  connectFailed(room: Room, error: unknown): void {
    this.#sessions.get(room)?.fail(error);
  }

  roomClosing(room: Room): void {
    this.#sessions.get(room)?.finish();
  }
}

export function startCallDiagnosticsSession(
  room: Room,
  callId: string,
  kind: DiagnosticsCallKind,
): CallDiagnosticsSession {
  const header: BatchHeader = {
    call_id: callId,
    call_kind: kind,
    diagnostic_session_id: secureUuid(),
    platform: clientKind(),
  };
  // Not awaited, so the session starts at once. It shares this very header object, and passing it
  // a copy would lose the later details.
  void describeClient(header);
  return new CallDiagnosticsSession(room, header, callDiagnosticsSender(), diagnosticsPolicyReader());
}

/** The host answers after the session has begun. Batches that leave before then say less. */
async function describeClient(header: BatchHeader): Promise<void> {
  // Both answers are awaited before either is written.
  const [platform, state] = await Promise.all([clientPlatform(), getDesktopState()]);
  const version = state?.version ?? "";
  header.platform = platform;
  // A version that does not fit the pattern leaves the field absent.
  if (APP_VERSION_PATTERN.test(version)) header.app_version = version;
}
