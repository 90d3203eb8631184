import { ConnectionState, EngineEvent, type LocalVideoTrack, RoomEvent, Track } from "livekit-client";
import type { MediaAccessReport } from "../../../../shared/desktop/bridge.ts";
import type { ScreenShareLifecycleState } from "../../../../shared/desktop/callPresence.ts";
import { isDesktop } from "../../../core/desktop/bridge.ts";
import {
  desktopClearScreenShareRecoverySource,
  desktopEnsureMediaAccess,
  desktopPrepareScreenShareRecovery,
} from "../../../core/desktop/mediaCapture.ts";
import { isLiveVideoTrack, localScreenShareTrack } from "../participants/videoTracks.ts";
import { logCallStep } from "../room/callLog.ts";
import type { ScreenShareFields } from "../room/CallRoomHandle.ts";
import type { EngineHost, EnginePart } from "../room/EnginePart.ts";
import { ENGINE_NOT_CONNECTED, errorMessageOf, errorNameOf, isRefusedBySystem } from "../room/roomErrors.ts";
import type { RoomRun } from "../room/RoomRun.ts";
import { isRoomConnected, roomStateOf } from "../room/roomState.ts";
import {
  createScreenShareQualityReporter,
  type QualityReporter,
  type RecoveryOutcome,
  type ScreenShareQualityEvent,
} from "./qualityReporter.ts";
import { Retries } from "./Retries.ts";
import {
  decideScreenShareRecovery,
  isCaptureCancelled,
  isRecovering,
  needsUserAction,
  type ScreenShareRecoveryTrigger,
  transitionScreenShare,
} from "./screenShareRules.ts";
import * as texts from "./screenShareTexts.ts";
import {
  captureScreen,
  findRemoteScreenSharer,
  keepLocalTracksOnUnpublish,
  offersDisplayCapture,
  publishScreenShareStopped,
  publishScreenTrack,
  unpublishScreenTrack,
} from "./screenTracks.ts";

/** "resume" is the user's, with the picker. "retry" takes the same source again by itself. */
type CaptureKind = "fresh" | "resume" | "retry";

/** The wish to share is kept apart from the track that carries it, so that the share survives the loss of either end. */
export class ScreenShare implements EnginePart {
  readonly #host: EngineHost;
  readonly #publicationRetries = new Retries();
  readonly #captureRetries = new Retries();
  readonly #publicationIds = new Set<string>();
  #state: ScreenShareLifecycleState = "idle";
  /** From a start until a stop, an abandonment or a failure. Its steps do nothing once it is aborted. */
  #wish: AbortController | null = null;
  #chain = Promise.resolve();
  #captured: LocalVideoTrack | null = null;
  #continuity = {};
  #reporter: QualityReporter | null = null;
  #troubleSince = 0;

  constructor(host: EngineHost) {
    this.#host = host;
  }

  /** For as long as the screen is captured, whether or not it is on air. */
  get shownTrack(): LocalVideoTrack | null {
    return isLiveVideoTrack(this.#captured) ? this.#captured : null;
  }

  fields(): ScreenShareFields {
    return {
      screenShareContinuity: this.#continuity,
      isScreenSharing: this.shownTrack !== null,
      screenShareLifecycleState: this.#state,
      // A room that has failed comes back only at the user's press.
      screenShareRecovering: isRecovering(this.#state) && this.#host.roomState !== "failed",
      screenShareNeedsUserAction: needsUserAction(this.#state),
      canScreenShare: isDesktop() || offersDisplayCapture(),
      startScreenShare: this.#start,
      stopScreenShare: this.#stop,
    };
  }

  roomCreated(run: RoomRun): void {
    const stopWaiting = () => this.#state === "idle" && this.#host.clearError("screen");
    // Nobody tells the next room what has ended meanwhile.
    stopWaiting();
    // After an outage the library puts back on air what was there. Somebody else may share their screen by now.
    run.room.engine.on(EngineEvent.SignalConnected, () => {
      if (this.#captured) void unpublishScreenTrack(run.room, this.#captured, false);
    });
    run.on(RoomEvent.SignalConnected, () => this.#recover("signal_connected"));
    run.on(RoomEvent.Reconnected, () => this.#recover("room_reconnected"));
    run.on(RoomEvent.ConnectionStateChanged, (state) => {
      if (state === ConnectionState.Connected) this.#recover("room_connected");
    });
    run.on(RoomEvent.TrackPublished, ({ source }) => {
      if (source === Track.Source.ScreenShare && this.#wish) this.#abandonScreenShare("failed");
    });
    run.on(RoomEvent.TrackUnpublished, ({ source }) => {
      // Whoever was told to wait may start now.
      if (source === Track.Source.ScreenShare && !this.#remoteSharer()) stopWaiting();
    });
    run.on(RoomEvent.LocalTrackPublished, ({ source, trackSid }) => {
      if (source !== Track.Source.ScreenShare) return;
      this.#publicationIds.add(trackSid);
      this.#log("published");
      if (this.shownTrack) this.#become("active");
    });
    run.on(RoomEvent.LocalTrackUnpublished, ({ source }) => {
      if (source !== Track.Source.ScreenShare) return;
      this.#log("unpublished", { desiredActive: this.#wish !== null, hasUsableTrack: this.shownTrack !== null });
      if (!this.shownTrack || localScreenShareTrack(run.room)) return;
      this.#reportLoss({ recoveryReason: "publication_lost" });
      this.#recover("publication_lost");
    });
  }

  roomLost(): void {
    if (!this.shownTrack) return;
    this.#reportLoss({ recoveryReason: "room_disconnected", roomState: "reconnecting" });
    this.#become("recovering_publication");
  }

  left(): void {
    if (this.#state !== "idle") this.#abandonScreenShare("terminal");
  }

  readonly #start = async (): Promise<void> => {
    if (this.#state === "stopping") await this.#chain;
    // A second press must not open a second picker.
    if (!isRoomConnected(this.#host.room) || this.#state === "starting") return;
    this.#dropWish();
    this.#wish = new AbortController();
    this.#host.clearError();
    const kind = this.#reporter ? "resume" : "fresh";
    this.#reporter ??= createScreenShareQualityReporter(this.#host.facts.conference ? "conference" : "direct");
    if (this.shownTrack) {
      this.#become("recovering_publication");
      this.#recover("manual_retry");
      return this.#chain;
    }
    this.#continuity = {};
    this.#publicationIds.clear();
    this.#become(kind === "fresh" ? "starting" : "recovering_capture");
    return this.#chainStep((signal) => this.#captureAndPublishScreen(kind, signal));
  };

  readonly #stop = async (): Promise<void> => {
    if (this.#state === "idle" || this.#state === "stopping") return this.#chain;
    publishScreenShareStopped(this.#host.room, this.#publicationIds);
    this.#endSharing();
    this.#become("stopping");
    // Not in turn: it also closes the picker, for which the steps before may be waiting.
    const sourceCleared = desktopClearScreenShareRecoverySource();
    return this.#append(async () => {
      await sourceCleared;
      this.#become("idle");
      this.#report({ eventType: "share_stopped", recoveryOutcome: "manual" });
      this.#finishReporter("manual");
    });
  };

  /** Without a word: the call is over for this device, somebody else shares, or nothing was chosen. */
  #abandonScreenShare(outcome: "terminal" | "failed"): void {
    this.#endSharing();
    this.#become("idle");
    void desktopClearScreenShareRecoverySource();
    this.#finishReporter(outcome);
  }

  async #captureAndPublishScreen(kind: CaptureKind, signal: AbortSignal): Promise<void> {
    const { room } = this.#host;
    if (!room || !isRoomConnected(room)) return this.#become("recovering_publication");
    if (kind === "retry" && this.shownTrack) return this.#recover("capture_ended");
    const sharer = this.#remoteSharer();
    if (sharer) {
      this.#host.showError("screen", texts.alreadySharingText(sharer));
      return this.#abandonScreenShare("failed");
    }
    if (!isDesktop() && !offersDisplayCapture()) return this.#failCapture("fresh", texts.SHARE_UNSUPPORTED);

    const access = isDesktop() ? await desktopEnsureMediaAccess({ screen: true }) : null;
    if (signal.aborted) return;
    if (access?.screen === "denied" || access?.screen === "restricted")
      return this.#failCapture(kind, texts.screenPermissionText(access));
    const hasSource = kind !== "retry" || (await desktopPrepareScreenShareRecovery());
    if (signal.aborted) return;
    if (!hasSource) return this.#giveUp("capture_ended", "source_unavailable", texts.SOURCE_GONE);

    this.#log(kind === "fresh" ? "capture:start" : "capture:recovery-start");
    const track = await captureScreen(room).catch((error: unknown) => {
      this.#log("capture-or-publish:error", { name: errorNameOf(error), message: errorMessageOf(error) });
      if (!signal.aborted) this.#captureFailed(kind, error, access);
    });
    if (!track || signal.aborted) return track?.stop();
    this.#hold(track);
    track.mediaStreamTrack.addEventListener("ended", () => track === this.#captured && this.#captureEnded());

    if (await this.#publish(track, "publication_lost", signal)) {
      if (kind === "fresh") this.#report({ eventType: "share_started" });
      else this.#reportResult("capture_ended", "success");
    } else if (!signal.aborted && this.shownTrack) {
      this.#reportLoss({ recoveryReason: "publication_lost" });
    }
  }

  #captureFailed(kind: CaptureKind, error: unknown, access: MediaAccessReport | null): void {
    // Only macOS has a permission for this. Elsewhere the picker was closed, as its user knows.
    const isPickerClosed = isCaptureCancelled(error) && access?.platform !== "darwin";
    // A browser on macOS may lack it as well.
    if (!access && isRefusedBySystem(error)) this.#host.showError("screen", texts.BROWSER_REFUSED);
    if (kind === "fresh" && isPickerClosed) this.#abandonScreenShare("failed");
    else if (kind === "fresh") this.#failCapture(kind, texts.screenCaptureFailureText(error, access));
    else if (isDesktop() && !isCaptureCancelled(error)) this.#scheduleCaptureRetry();
    else this.#failCapture(kind);
  }

  #failCapture(kind: CaptureKind, message?: string): void {
    this.#endSharing();
    this.#become(kind === "fresh" ? "failed" : "needs_user_action");
    if (message) this.#host.showError("screen", message);
    if (kind === "fresh") this.#finishReporter("failed");
  }

  /** The window was closed, or the share was ended with the browser's own control. */
  #captureEnded(): void {
    this.#reportLoss({ recoveryReason: "capture_ended" });
    if (isDesktop()) {
      this.#releaseScreenTrack();
      this.#captureRetries.reset();
      this.#scheduleCaptureRetry();
    } else {
      publishScreenShareStopped(this.#host.room, this.#publicationIds);
      this.#failCapture("resume");
    }
  }

  /** Whether the track is on air. When only the publication failed, another try is scheduled. */
  async #publish(track: LocalVideoTrack, reason: ScreenShareRecoveryTrigger, signal: AbortSignal): Promise<boolean> {
    const isWanted = () => !signal.aborted && track === this.shownTrack;
    try {
      // Not the room of the capture: that one may have been replaced while the picker was open.
      const { room } = this.#host;
      if (!room || !isRoomConnected(room)) throw new Error(ENGINE_NOT_CONNECTED);
      await publishScreenTrack(room, track);
    } catch (error) {
      this.#log("republish:error", { reason, message: errorMessageOf(error) });
      if (isWanted()) this.#schedulePublicationRetry(reason);
      return false;
    }
    if (isWanted()) this.#settle();
    return isWanted();
  }

  #recover(trigger: ScreenShareRecoveryTrigger): void {
    if (this.#wish) void this.#chainStep((signal) => this.#recoverScreenShare(trigger, signal));
  }

  async #recoverScreenShare(trigger: ScreenShareRecoveryTrigger, signal: AbortSignal): Promise<void> {
    if (needsUserAction(this.#state)) return;
    const { room } = this.#host;
    const track = this.shownTrack;
    const attempt = { eventType: "recovery_attempt", recoveryReason: trigger } as const;
    this.#log("recover", { trigger });
    if (track && localScreenShareTrack(room) === track) {
      if (this.#state !== "recovering_publication") return this.#settle();
      this.#report(attempt);
      this.#settle();
      return this.#reportResult(trigger, "success");
    }
    if (!track && this.#state === "recovering_capture") return;

    const decision = decideScreenShareRecovery({
      roomConnected: isRoomConnected(room),
      liveCapture: track !== null,
      desktopApp: isDesktop(),
      remoteShareActive: this.#remoteSharer() !== undefined,
    });
    if (decision === "stop_for_conflict") return this.#abandonScreenShare("failed");
    if (decision === "recover_capture") return this.#scheduleCaptureRetry();
    if (decision === "needs_user_action") return this.#become("needs_user_action");
    this.#become("recovering_publication");
    if (decision === "wait_for_room" || !track) return;
    this.#troubleSince = Date.now();
    this.#report(attempt);
    if (await this.#publish(track, trigger, signal)) this.#reportResult(trigger, "success");
  }

  #schedulePublicationRetry(reason: ScreenShareRecoveryTrigger): void {
    this.#become("recovering_publication");
    if (!this.#publicationRetries.schedule(() => this.#recover(reason)))
      this.#giveUp(reason, "failed", texts.REPUBLISH_FAILED);
  }

  #scheduleCaptureRetry(): void {
    this.#become("recovering_capture");
    const isScheduled = this.#captureRetries.schedule(() => {
      this.#report({ eventType: "recovery_attempt", recoveryReason: "capture_ended" });
      void this.#chainStep((signal) => this.#captureAndPublishScreen("retry", signal));
    });
    if (!isScheduled) this.#giveUp("capture_ended", "retries_exhausted");
  }

  #giveUp(reason: ScreenShareRecoveryTrigger, outcome: RecoveryOutcome, message?: string): void {
    this.#become("needs_user_action");
    if (message) this.#host.showError("screen", message);
    this.#reportResult(reason, outcome);
  }

  #settle(): void {
    this.#publicationRetries.reset();
    this.#captureRetries.reset();
    this.#become("active");
  }

  #endSharing(): void {
    this.#dropWish();
    keepLocalTracksOnUnpublish(this.#host.room, false);
    this.#releaseScreenTrack();
  }

  #dropWish(): void {
    this.#wish?.abort();
    this.#wish = null;
    this.#publicationRetries.reset();
    this.#captureRetries.reset();
  }

  /** The capture ends at once. The room hears of it in turn, after a publication that may be on its way. */
  #releaseScreenTrack(): void {
    const track = this.#captured;
    if (!track) return;
    this.#hold(null);
    track.stop();
    void this.#append(() => unpublishScreenTrack(this.#host.room, track));
  }

  #hold(track: LocalVideoTrack | null): void {
    this.#captured = track;
    this.#reporter?.setTrack(track);
    this.#host.changed();
  }

  /** Runs after the steps before it, unless the wish that it serves is gone by then. */
  #chainStep(step: (signal: AbortSignal) => Promise<void>): Promise<void> {
    const signal = this.#wish?.signal;
    return this.#append(async () => (signal?.aborted === false ? step(signal) : undefined));
  }

  #append(step: () => Promise<void>): Promise<void> {
    this.#chain = this.#chain.then(step).catch((error: unknown) => console.error("[call] screen share", error));
    return this.#chain;
  }

  #become(next: ScreenShareLifecycleState): void {
    this.#state = transitionScreenShare(this.#state, next);
    this.#host.changed();
  }

  #remoteSharer() {
    return findRemoteScreenSharer(this.#host.room, this.#host.facts.remoteParticipants);
  }

  #reportLoss(event: Partial<ScreenShareQualityEvent>): void {
    this.#troubleSince = Date.now();
    this.#report({ ...event, eventType: "unexpected_stop" });
  }

  #reportResult(recoveryReason: ScreenShareRecoveryTrigger, recoveryOutcome: RecoveryOutcome): void {
    const durationMS = Date.now() - this.#troubleSince;
    this.#report({ eventType: "recovery_result", recoveryReason, recoveryOutcome, durationMS });
  }

  #report(given: Partial<ScreenShareQualityEvent> & Pick<ScreenShareQualityEvent, "eventType">): void {
    const event = { lifecycleState: this.#state, roomState: roomStateOf(this.#host.room), ...given };
    this.#reporter?.event(event);
    if (!isDesktop() || !event.recoveryReason) return;
    const capture = this.#captured?.mediaStreamTrack;
    const details = {
      event: event.eventType,
      lifecycle: event.lifecycleState,
      room: event.roomState,
      reason: event.recoveryReason,
      outcome: event.recoveryOutcome,
      capture: capture?.readyState ?? "absent",
      muted: capture?.muted,
      enabled: capture?.enabled,
      captureAttempt: this.#captureRetries.attempts,
      publicationAttempt: this.#publicationRetries.attempts,
    };
    // Warnings reach the host's log.
    console.warn(`[screen-share:recovery] ${JSON.stringify(details)}`);
  }

  #finishReporter(outcome: "manual" | "terminal" | "failed"): void {
    this.#reporter?.finish(this.#state, roomStateOf(this.#host.room), outcome);
    this.#reporter = null;
  }

  #log(name: string, details?: object): void {
    logCallStep(this.#host.input.call.id, `screen-share:${name}`, details);
  }
}
