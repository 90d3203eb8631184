import { ConnectionState, type Participant, RoomEvent } from "livekit-client";
import { createStore } from "zustand/vanilla";
import type { RoomSnapshot } from "../../../shared/rooms/roomBridge.ts";
import { mediaClient } from "../../calls/engine/room/mediaClient.ts";
import { RoomRun } from "../../calls/engine/room/RoomRun.ts";
import { subscribeDesktopEvents } from "../../core/desktop/bridge.ts";
import { describeRoomError } from "../app/roomErrorTexts.ts";
import { roomBridgeRequest } from "../app/roomHost.ts";
import { RoomMediaPublisher } from "./RoomMediaPublisher.ts";

interface RoomMeetingState {
  connected: boolean;
  /** Why the meeting cannot be reached, or the screen not be shown. */
  error: string;
  /** Grows whenever the media room or what is sent has changed. */
  changes: number;
}

const REPORT_MS = 5000;
const RETRIED_FAILURES = new Set(["camera_media_failed", "camera_connection_failed"]);
const RETRY_PAUSES_MS = [1000, 2000, 4000];
const ROOM_CHANGES = [
  RoomEvent.ParticipantConnected,
  RoomEvent.ParticipantDisconnected,
  RoomEvent.TrackSubscribed,
  RoomEvent.TrackUnsubscribed,
  RoomEvent.LocalTrackPublished,
  RoomEvent.LocalTrackUnpublished,
  RoomEvent.TrackMuted,
  RoomEvent.TrackUnmuted,
] as const;

/** The room's place in the media room of one participation. */
export class RoomMeeting {
  readonly room = mediaClient.createRoom({ adaptiveStream: true, dynacast: true });
  readonly publisher = new RoomMediaPublisher(this.room, () => this.#report());
  readonly store = createStore<RoomMeetingState>(() => ({ connected: false, error: "", changes: 0 }));
  readonly #run = new RoomRun(this.room);
  #snapshot: RoomSnapshot;
  #applied = "";
  #retries = 0;
  #retry: ReturnType<typeof setTimeout> | undefined;

  constructor(snapshot: RoomSnapshot) {
    this.#snapshot = snapshot;
  }

  /** Gives the way to leave. Nothing is captured any more when that returns. */
  join(): () => void {
    const run = this.#run;
    const report = () => this.#report();
    for (const change of ROOM_CHANGES) run.on(change, report);
    run.on(RoomEvent.ActiveSpeakersChanged, () => this.#redraw());
    run.on(RoomEvent.ConnectionStateChanged, (state) => {
      const connected = state === ConnectionState.Connected;
      this.store.setState({ connected, ...(connected && { error: "" }) });
      report();
      this.#follow();
    });
    // The media library has given up; the meeting may go on.
    run.on(RoomEvent.Disconnected, () => this.store.setState({ error: describeRoomError(undefined) }));
    run.on(RoomEvent.ParticipantPermissionsChanged, (_before, { isLocal }: Participant) => {
      if (isLocal) void this.#apply(true);
    });
    const stopHearing = subscribeDesktopEvents((event) => {
      if (event.channel === "room-media") this.publisher.hearCamera(event.payload);
    });
    void this.#connect();
    const reports = setInterval(report, REPORT_MS);
    report();

    return () => {
      run.end();
      stopHearing();
      clearInterval(reports);
      clearTimeout(this.#retry);
      this.publisher.close();
    };
  }

  follow(snapshot: RoomSnapshot): void {
    const isRestart = snapshot.cameraRevision !== this.#snapshot.cameraRevision;
    this.#snapshot = snapshot;
    if (isRestart) this.#retries = 0;
    this.#follow(isRestart);
  }

  async shareScreen(on: boolean): Promise<void> {
    this.store.setState({ error: "" });
    try {
      await this.room.localParticipant.setScreenShareEnabled(on);
    } catch {
      this.store.setState({ error: "Не удалось начать показ экрана. Проверьте разрешение системы." });
    }
  }

  async #connect(): Promise<void> {
    try {
      const { url, token } = await roomBridgeRequest("media-token");
      if (!this.#run.isCurrent) return;
      await this.room.connect(url, token);
      await this.room.startAudio();
    } catch (error) {
      if (this.#run.isCurrent) this.store.setState({ error: describeRoomError(error) });
    }
  }

  /** Most snapshots change nothing for the media. */
  #follow(restartCamera = false): void {
    const { participant, config } = this.#snapshot;
    if (!participant) return;
    if (!this.store.getState().connected) {
      // What was turned off has to end also while the connection is lost.
      this.publisher.restrict(participant);
      this.#applied = "";
      return;
    }
    const { sources, selectedCamera, microphoneId } = config;
    const { microphone_enabled, camera_enabled } = participant;
    const wanted = JSON.stringify([microphone_enabled, camera_enabled, selectedCamera, microphoneId, sources]);
    if (wanted === this.#applied && !restartCamera) return;
    this.#applied = wanted;
    void this.#apply(restartCamera);
  }

  async #apply(restartCamera = false): Promise<void> {
    const { participant, config } = this.#snapshot;
    if (!participant || !this.store.getState().connected) return;
    clearTimeout(this.#retry);
    this.#retry = undefined;
    await this.publisher.apply(participant, config, restartCamera);
  }

  /** Also the host's proof that this page is alive: without it, capture ends. */
  #report(): void {
    if (!this.#run.isCurrent) return;
    this.#redraw();
    const observation = { connected: this.store.getState().connected, ...this.publisher.observe() };
    roomBridgeRequest("observe", observation).catch(() => undefined);
    this.#planRetry();
  }

  #planRetry(): void {
    const { camera } = this.publisher;
    if (camera.isLive) this.#retries = 0;
    const pause = RETRY_PAUSES_MS[this.#retries];
    if (this.#retry || pause === undefined || !camera.isIdle || !RETRIED_FAILURES.has(camera.failure)) return;
    this.#retry = setTimeout(() => {
      this.#retry = undefined;
      this.#retries += 1;
      void this.#apply(true);
    }, pause);
  }

  #redraw(): void {
    this.store.setState(({ changes }) => ({ changes: changes + 1 }));
  }
}
