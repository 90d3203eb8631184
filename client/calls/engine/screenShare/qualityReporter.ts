import type { LocalVideoTrack } from "livekit-client";
import type { ScreenShareLifecycleState } from "../../../../shared/desktop/callPresence.ts";
import { clientKind } from "../../../core/desktop/bridge.ts";
import { type ClientPlatform, clientPlatform, getDesktopState } from "../../../core/desktop/desktopState.ts";
import { apiSendCallQualityEvents } from "../../../core/endpoints/calls.ts";
import { secureUuid } from "../../../core/requests/secureUuid.ts";
import type { RoomConnectionState } from "../room/CallRoomHandle.ts";
import type { ScreenShareRecoveryTrigger } from "./screenShareRules.ts";
import {
  bounded,
  detectQualityAnomaly,
  type QualityAnomaly,
  sampleScreenShareStats,
  type ShareSample,
} from "./shareStatsRules.ts";

export type RecoveryOutcome = "success" | "failed" | "source_unavailable" | "retries_exhausted" | "manual" | "terminal";

export interface ScreenShareQualityEvent {
  eventType:
    | "share_started"
    | "share_stopped"
    | "unexpected_stop"
    | "recovery_attempt"
    | "recovery_result"
    | "quality_anomaly"
    | "summary";
  lifecycleState: ScreenShareLifecycleState;
  roomState: RoomConnectionState;
  recoveryReason?: ScreenShareRecoveryTrigger | QualityAnomaly;
  recoveryOutcome?: RecoveryOutcome;
  durationMS?: number;
}

export interface QualityReporter {
  event(event: ScreenShareQualityEvent): void;
  /** The track whose statistics are sampled from now on. */
  setTrack(track: LocalVideoTrack | null): void;
  finish(lifecycleState: ScreenShareLifecycleState, roomState: RoomConnectionState, outcome: RecoveryOutcome): void;
}

const SAMPLE_MS = 5000;
const FLUSH_MS = 500;
const BATCH_SIZE = 20;
const DAY_MS = 86_400_000;

/** Tells the server how one period of sharing went. Nothing that the user sees depends on it. */
export function createScreenShareQualityReporter(callKind: "direct" | "conference"): QualityReporter {
  const sessionId = secureUuid();
  const queue: object[] = [];
  let platform: ClientPlatform = clientKind();
  let appVersion: string | undefined;
  let sequence = 0;
  let lastStates: Pick<ScreenShareQualityEvent, "lifecycleState" | "roomState"> = {
    lifecycleState: "idle",
    roomState: "idle",
  };
  let watched: { track: LocalVideoTrack; sample?: ShareSample; hasAnomaly?: boolean } | null = null;
  let flushTimer: ReturnType<typeof setTimeout> | undefined;
  let finished = false;

  const sampling = setInterval(() => void takeSample(), SAMPLE_MS);
  void clientPlatform().then((precise) => (platform = precise));
  void getDesktopState().then((state) => (appVersion = state?.version?.slice(0, 32) || undefined));

  async function takeSample() {
    const asked = watched;
    // A connection that is closing has no statistics.
    const report = await asked?.track.getRTCStatsReport().catch(() => undefined);
    const sample = report && sampleScreenShareStats(report, asked?.sample?.counters);
    if (!asked || asked !== watched || !sample) return;
    const anomaly = detectQualityAnomaly(sample.stats);
    const isNew = anomaly && !asked.hasAnomaly;
    Object.assign(asked, { sample, hasAnomaly: anomaly !== null });
    if (isNew) event({ ...lastStates, eventType: "quality_anomaly", recoveryReason: anomaly });
  }

  function event({
    eventType,
    lifecycleState,
    roomState,
    recoveryReason,
    recoveryOutcome,
    durationMS,
  }: ScreenShareQualityEvent) {
    if (finished) return;
    lastStates = { lifecycleState, roomState };
    queue.push({
      diagnostic_session_id: sessionId,
      sequence: sequence++,
      event_type: eventType,
      platform,
      app_version: appVersion,
      call_kind: callKind,
      lifecycle_state: lifecycleState,
      room_state: roomState,
      recovery_reason: recoveryReason,
      recovery_outcome: recoveryOutcome,
      duration_ms: durationMS === undefined ? undefined : Math.round(bounded(durationMS, DAY_MS)),
      transport_type: watched?.sample?.transport ?? "unknown",
      stats: watched?.sample?.stats,
    });
    if (queue.length >= BATCH_SIZE) flush();
    else flushTimer ??= setTimeout(flush, FLUSH_MS);
  }

  function flush() {
    clearTimeout(flushTimer);
    flushTimer = undefined;
    // Records that cannot be sent are not worth keeping.
    apiSendCallQualityEvents(queue.splice(0)).catch(() => {});
  }

  return {
    event,
    setTrack: (track) => (watched = track && { track }),
    finish(lifecycleState, roomState, recoveryOutcome) {
      event({ eventType: "summary", lifecycleState, roomState, recoveryOutcome });
      finished = true;
      clearInterval(sampling);
      flush();
    },
  };
}
