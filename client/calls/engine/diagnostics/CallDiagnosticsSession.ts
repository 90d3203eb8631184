/*
 * Turns the events and periodic statistics of one media room into diagnostics records, and drives
 * the media policy from the same tick. The constructor attaches listeners and starts two timers,
 * one for statistics and one for reloading the policy. A tick reads the peer connections, feeds
 * the policy applier, the recovery tracker and the screen stages, and gathers rows into windows.
 * Without a policy it ticks more slowly and records plain audio rows instead. Nearly everything
 * passes through one event method, which adds the policy mode and may put recent samples before a
 * failure. The first call to finish ends the session, and later ones do nothing.
 */
import { type Room, RoomEvent, setLogExtension, Track } from "livekit-client";
import { asRecord, isInteger, isOneOf } from "../../../../shared/untrusted.ts";
import type { DiagnosticsPolicyReader, DiagnosticsSender } from "../../../core/calls/diagnosticsBinding.ts";
import { createMediaPolicyApplier, type MediaPolicyApplier } from "../policy/mediaPolicyApplier.ts";
import { cameraSubscriptionCounts } from "../policy/roomPolicy.ts";
import { every } from "../room/Reaction.ts";
import { RoomRun } from "../room/RoomRun.ts";
import { isRoomConnected } from "../room/roomState.ts";
import { classifyCallError } from "./classifyCallError.ts";
import { type DiagnosticsPolicy, parseDiagnosticsPolicy } from "./diagnosticsPolicy.ts";
import { type BatchHeader, type Listed, MAX_PACKETS, type UnnumberedEvent } from "./diagnosticsRecords.ts";
import { diagnosticsRooms } from "./diagnosticsRooms.ts";
import { createMediaRecoveryTracker } from "./mediaRecoveryTracker.ts";
import { monotonicNowMs } from "./monotonicNowMs.ts";
import { createDiagnosticsRecorder, type DiagnosticsRecorder } from "./outbox/diagnosticsRecorder.ts";
import { createRequestSampler } from "./requestSampler.ts";
import { SampleHistory } from "./SampleHistory.ts";
import { ScreenStages } from "./ScreenStages.ts";
import { type CallStartupTrace, getStartupTrace, releaseStartupTrace } from "./startupTraces.ts";
import type { MediaStatsSample } from "./statistics/mediaSamples.ts";
import { createMediaStatsSampler } from "./statistics/mediaStatsSampler.ts";
import {
  countDecodedCameras,
  createPlaybackProbe,
  playbackPicture,
  type TrackProgress,
} from "./statistics/playbackProbe.ts";
import { collectPeerConnectionStats, type StatsReading } from "./statistics/statsReading.ts";

type Milestone = keyof typeof STARTUP_STAGES;

const TICK_MS = 2000;
/**
 * The timer still fires every 2 seconds, but without a policy a tick returns early until this much
 * time has passed since the last reading.
 */
const TICK_WITHOUT_POLICY_MS = 10_000;
const POLICY_RELOAD_MS = 60_000;
const MAX_DISCONNECT_REASON = 32;
/**
 * With field_diagnostics on, these events are preceded by the samples that led up to them.
 */
const FAILURES = ["connect_failed", "publish_failed", "disconnected"] as const;

/** What is recorded once in a session, and the start-up stage that it stands for. */
const STARTUP_STAGES = {
  signal_connected: undefined,
  media_connected: "media_connected",
  audio_published: "audio_published",
  audio_received: "first_packet",
} as const;

/**
 * Takes the 36-character id at the start of an identity, which must be followed by a colon or the
 * end. "<id>:laptop" and "<id>:phone" therefore give the same user.
 */
const USER_ID = /^[\da-f]{8}-[\da-f-]{27}(?=:|$)/i;

/**
 * The log extension belongs to the library and not to a room, so one installation serves all
 * sessions.
 */
let hearsSocketClose = false;

/** Records the life of one media room. Its tick is also the clock of the media policy, so it is never optional. */
export class CallDiagnosticsSession {
  readonly #room: Room;
  readonly #header: BatchHeader;
  readonly #readPolicy: DiagnosticsPolicyReader;
  /** Its own, and longer than the engine's: a failing room tells why only after the engine has let go of it. */
  readonly #run: RoomRun;
  readonly #recorder: DiagnosticsRecorder;
  readonly #applier: MediaPolicyApplier;
  readonly #screens: ScreenStages;
  readonly #trace: CallStartupTrace | undefined;
  readonly #requests = createRequestSampler();
  readonly #sampleMedia = createMediaStatsSampler();
  readonly #probePlayback = createPlaybackProbe();
  /**
   * Must stay above the history, since fields are initialised in order and the first window starts
   * at this time.
   */
  readonly #started = monotonicNowMs();
  readonly #history = new SampleHistory(this.#started);
  /**
   * The policy is asked when an event arises, so recovery events are dropped while no policy wants
   * them.
   */
  readonly #recovery = createMediaRecoveryTracker((event) => this.#wantsRecovery && this.event(event));
  readonly #milestones = new Set<Milestone>();
  #policy: DiagnosticsPolicy | undefined;
  /**
   * How many of the trace's stages have been recorded, so that a later report goes on from there.
   */
  #reportedStages = 0;
  /**
   * Set from the first sign of a reconnection until the room is back, and undefined otherwise.
   */
  #reconnectStart: number | undefined;
  /**
   * Lets the first tick through, although there is no policy yet.
   */
  #lastTick = -Infinity;
  #isTicking = false;
  #isLoadingPolicy = false;
  #lacksStats = false;

  /** Starts at once. */
  constructor(room: Room, header: BatchHeader, send: DiagnosticsSender, readPolicy: DiagnosticsPolicyReader) {
    this.#room = room;
    this.#header = header;
    this.#readPolicy = readPolicy;
    this.#run = new RoomRun(room);
    // The recorder gets a function, not a value, because the policy arrives later and can change.
    this.#recorder = createDiagnosticsRecorder(header, send, () => this.#policy);
    this.#applier = createMediaPolicyApplier(room, this.event);
    this.#screens = new ScreenStages(room, this.event);
    this.#trace = getStartupTrace(header.call_id, header.call_kind);

    installWebsocketCloseHook();
    // Lets code that knows only the room, such as the log hook, find this session.
    diagnosticsRooms.set(room, this);
    this.#listen();
    every(TICK_MS, this.#run.signal, () => this.#tick());
    every(POLICY_RELOAD_MS, this.#run.signal, () => this.#loadPolicy());
    this.event({ event_type: "attempt_started" });
    // A room that is already connected may not announce it again, so the milestone is taken from
    // its state.
    if (isRoomConnected(room)) this.#reach("media_connected");
    void this.#tick();
    void this.#loadPolicy();
  }

  /**
   * An arrow function, because it is handed to the applier and the screen stages without its
   * object. A failure may first bring out the history, whose samples are recorded before it with
   * the same mode and participant count. The history itself refuses a second incident within 30
   * seconds.
   */
  readonly event = (event: UnnumberedEvent): void => {
    const policy = this.#policy;
    const setting = policy && { policy_mode: policy.mode, participant_count: countParticipants(this.#room) };
    const isIncident = policy?.field_diagnostics === 1 && isOneOf(FAILURES, event.event_type);
    const before = isIncident ? this.#history.incident(monotonicNowMs()) : [];
    // The record's own fields come last and win over the common ones.
    for (const recorded of [...before, event]) this.#recorder.event({ ...setting, ...recorded });
  };

  screenFrame(mediaTrack: MediaStreamTrack, publicationId?: string): void {
    // A late frame during a reconnection would otherwise count as rendered in the new epoch.
    if (isRoomConnected(this.#room)) this.#screens.rendered(mediaTrack, publicationId);
  }

  /**
   * Goes straight to the recorder, so this event carries neither policy mode nor participant
   * count.
   */
  socketClosed(code: number): void {
    this.#recorder.event({ event_type: "websocket_closed", ws_close_code: code });
  }

  /**
   * Only the class of the error is recorded, not its text, and the same reason closes the session.
   */
  fail(error: unknown): void {
    const reason = classifyCallError(error);
    this.event({ event_type: "connect_failed", reason });
    this.finish(reason);
  }

  finish(reason: Listed<"reason"> = "client_leave"): void {
    // The first reason stands: when a drop has ended the session with "unknown", the later closing
    // of the room cannot turn it into "client_leave".
    if (!this.#run.isCurrent) return;
    // Comes first, so that a tick or policy read still waiting for its answer finds the run over
    // and leaves its result unused.
    this.#run.end();
    diagnosticsRooms.delete(this.#room);
    // Collects the requests counted since the last window, which would be lost once the sampler
    // stops.
    for (const sample of this.#requests.sample()) this.event(sample);
    this.#requests.stop();
    this.#applier.finish();
    this.#recovery.finish(monotonicNowMs());
    this.#reportStartup();
    if (this.#trace) releaseStartupTrace(this.#header.call_id, this.#header.call_kind, this.#trace);
    // Must be last: the steps above may still record events, and these belong before the end.
    this.#recorder.finish(reason);
  }

  get #wantsRecovery(): boolean {
    return this.#policy?.recovery_diagnostics === 1;
  }

  #listen(): void {
    const run = this.#run;
    run.on(RoomEvent.TrackPublished, this.#screens.reconcile);
    run.on(RoomEvent.TrackSubscribed, this.#screens.reconcile);
    run.on(RoomEvent.TrackUnpublished, this.#screens.reconcile);
    run.on(RoomEvent.SignalConnected, () => this.#reach("signal_connected"));
    run.on(RoomEvent.Connected, () => this.#reach("media_connected"));
    run.on(RoomEvent.SignalReconnecting, () => this.#beginReconnect("signal_reconnecting"));
    run.on(RoomEvent.Reconnecting, () => {
      this.#beginReconnect("media_reconnecting");
      this.#recovery.reconnect(monotonicNowMs());
    });
    run.on(RoomEvent.Reconnected, () => {
      // Without a policy the event is recorded with no duration.
      const start = this.#policy && this.#reconnectStart;
      this.#recovery.restored();
      this.event({
        event_type: "reconnected",
        reconnect_ms: start === undefined ? undefined : monotonicNowMs() - start,
      });
      this.#reconnectStart = undefined;
      // Asks for the policy now and does not wait for the next minute's reload.
      void this.#loadPolicy();
    });
    run.on(RoomEvent.LocalTrackPublished, ({ kind }) => {
      this.#screens.reconcile();
      if (kind === Track.Kind.Audio) this.#reach("audio_published");
    });
    run.on(RoomEvent.Disconnected, (code) => {
      const isKnown = isInteger(code) && code >= 0 && code <= MAX_DISCONNECT_REASON;
      this.event({ event_type: "disconnected", reason: "unknown", disconnect_reason: isKnown ? code : undefined });
      // Before the first connection, the failed attempt is yet to give its reason.
      if (this.#milestones.has("media_connected")) this.finish("unknown");
    });
  }

  #reach(milestone: Milestone): void {
    // Each milestone counts once, so repeated connections or audio rows add nothing.
    if (this.#milestones.has(milestone)) return;
    this.#milestones.add(milestone);
    this.event({ event_type: milestone });
    const stage = STARTUP_STAGES[milestone];
    if (stage) this.#trace?.mark(stage);
    this.#reportStartup();
  }

  #beginReconnect(type: "signal_reconnecting" | "media_reconnecting"): void {
    // Has to run before the start is set, because an unset start marks the first sign. With the
    // signal lost at 4,000 ms and the media at 4,300, the second call neither resets the screens
    // nor moves the start, and a return at 4,700 gives 700 ms.
    if (this.#reconnectStart === undefined) this.#screens.reset();
    this.#reconnectStart ??= monotonicNowMs();
    this.event({ event_type: type });
  }

  /**
   * Stages are marked whether or not the policy wants them, and this catches up once it does. With
   * two reported and three known, only the third is recorded. That relies on the trace adding new
   * stages at the end.
   */
  #reportStartup(): void {
    if (!this.#trace || !this.#wantsRecovery) return;
    const stages = this.#trace.events();
    for (const stage of stages.slice(this.#reportedStages)) this.event(stage);
    this.#reportedStages = stages.length;
  }

  async #loadPolicy(): Promise<void> {
    // The timer and a reconnection can both ask, and one read at a time is enough.
    if (this.#isLoadingPolicy) return;
    this.#isLoadingPolicy = true;
    try {
      const policy = parseDiagnosticsPolicy(await this.#readPolicy());
      if (!this.#run.isCurrent) return;
      const hasNewMode = policy?.mode !== this.#policy?.mode;
      this.#policy = policy;
      // A changed mode takes effect at once, without samples. Other changes reach the applier with
      // the next tick.
      if (hasNewMode) this.#adapt([]);
      this.#reportStartup();
    } catch (error) {
      console.debug("[call] the policy was not read, so the last one holds", error);
    } finally {
      this.#isLoadingPolicy = false;
    }
  }

  #adapt(samples: readonly MediaStatsSample[]): void {
    this.#applier.update({ config: this.#policy, samples, at: this.#tickTime() });
  }

  /** When the nearest tick was due. Periods are whole numbers of ticks, and a late millisecond must not cost one more. */
  #tickTime(): number {
    // Rounds to the nearest tick: 10,003 ms after the start gives 5.0015 ticks, hence 10,000, and
    // so does 9,998. A window then closes on its fifth tick even if the timer is slightly early.
    return this.#started + Math.round((monotonicNowMs() - this.#started) / TICK_MS) * TICK_MS;
  }

  async #tick(): Promise<void> {
    // A slow reading makes the ticks that fall due meanwhile pass by, so readings never overlap.
    if (this.#isTicking || (!this.#policy && monotonicNowMs() - this.#lastTick < TICK_WITHOUT_POLICY_MS)) return;
    this.#isTicking = true;
    this.#lastTick = monotonicNowMs();
    try {
      const reading = await collectPeerConnectionStats(this.#room);
      // The session may have finished during the await, and nothing may be recorded after that.
      if (this.#run.isCurrent) this.#measure(reading);
    } catch (error) {
      console.warn("[call] statistics failed", error);
      // The applier and the recovery tracker are still told of the tick, with nothing measured,
      // because they depend on it as their clock.
      this.#adapt([]);
      this.#recovery.observe({ audio: [], video: [] }, monotonicNowMs(), false);
      this.#noteStats(false);
    } finally {
      this.#isTicking = false;
    }
  }

  #measure(reading: StatsReading): void {
    const connected = isRoomConnected(this.#room);
    const rows = this.#sampleMedia(reading);
    const progress = this.#probePlayback(reading);
    this.#screens.lookForDecoded(progress);
    this.#adapt(rows);
    this.#recovery.observe(playbackPicture(this.#room, progress), monotonicNowMs(), connected);
    // Missing statistics count only when there is a policy and the room is connected.
    this.#noteStats(!this.#policy || !connected || reading.length > 0);
    for (const row of rows) if (row.media === "audio") this.#noteAudio(row);
    // Follows the audio rows, which may have marked a new stage in this tick.
    this.#reportStartup();

    // Without a policy no window is ever closed, so rows kept here would only pile up.
    if (!this.#policy) return this.#history.dropPending();
    const samples = this.#history.add(rows, this.#tickTime());
    if (samples) this.#recordWindow(samples, progress);
  }

  /** A spell without statistics is recorded once. */
  #noteStats(areFine: boolean): void {
    if (!areFine && !this.#lacksStats && this.#policy) this.event({ event_type: "stats_unavailable" });
    this.#lacksStats = !areFine;
  }

  #noteAudio(row: MediaStatsSample): void {
    // A row that says nothing of concealment counts as wholly concealed, so it cannot prove
    // decoded audio.
    const { direction, transport, packets_delta, rtt_ms, loss_percent, concealment_percent = 100 } = row;
    if (direction === "receive" && packets_delta > 0) {
      this.#reach("audio_received");
      if (row.emitted_samples_delta && concealment_percent < 100) this.#trace?.mark("decoded_audio");
    }
    // With a policy, the rows are reported in windows instead of one by one.
    if (this.#policy) return;
    const packets = Math.min(packets_delta, MAX_PACKETS);
    this.event({ event_type: "audio_sample", direction, transport, packets_delta: packets, rtt_ms, loss_percent });
  }

  #recordWindow(samples: readonly MediaStatsSample[], progress: TrackProgress): void {
    const room = this.#room;
    // Counted once as the window closes, and the same number goes on each of its samples.
    const subscription_count = countVideoSubscriptions(room);
    for (const sample of samples) this.event({ event_type: "media_sample", ...sample, subscription_count });
    if (this.#wantsRecovery) {
      const decoded_camera_count = countDecodedCameras(room, progress);
      this.event({ event_type: "subscription_sample", ...cameraSubscriptionCounts(room), decoded_camera_count });
    }
    // What is counted after the last window is picked up by finish.
    for (const sample of this.#requests.sample()) this.event(sample);
  }
}

/** People, not connections: a second device, the compact window and a recorder add nobody. */
function countParticipants({ localParticipant, remoteParticipants }: Room): number | undefined {
  // Identities that do not begin with a user id drop out here, and the set below merges the
  // devices of one user. If nobody is left, the count is undefined and not 0.
  const users = [localParticipant, ...remoteParticipants.values()]
    .filter(({ identity }) => !identity.endsWith(":desktop-mini"))
    .flatMap(({ identity }) => USER_ID.exec(identity)?.[0] ?? []);
  return new Set(users).size || undefined;
}

function countVideoSubscriptions({ remoteParticipants }: Room): number {
  return [...remoteParticipants.values()]
    .flatMap(({ videoTrackPublications }) => [...videoTrackPublications.values()])
    .filter(({ isSubscribed, isEnabled }) => isSubscribed && isEnabled).length;
}

/** The media library tells why its socket closed nowhere but in its log. */
function installWebsocketCloseHook(): void {
  if (hearsSocketClose) return;
  hearsSocketClose = true;
  setLogExtension((_level, message, context) => {
    if (message !== "websocket closed") return;
    const { code, room: name, participant } = asRecord(context);
    // Codes outside 1000 to 4999 are ignored.
    if (!isInteger(code) || code < 1000 || code > 4999) return;
    // The log names the room and participant but does not give the room object, so both must
    // match. A room that has no name yet matches nothing.
    for (const [room, session] of diagnosticsRooms)
      if (room.name && room.name === name && room.localParticipant.identity === participant) session.socketClosed(code);
  });
}
