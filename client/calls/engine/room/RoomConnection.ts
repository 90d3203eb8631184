import { ConnectionState, DisconnectReason, type Room, RoomEvent, Track, type TrackPublication } from "livekit-client";
import { isDesktop } from "../../../core/desktop/bridge.ts";
import { jitteredDelay } from "../../../core/scheduling/backoff.ts";
import { logCallRoster, logCallStep } from "./callLog.ts";
import type { RoomConnectionState } from "./CallRoomHandle.ts";
import { connectConferenceRoom, isSignalTimeoutError } from "./connectConferenceRoom.ts";
import type { EngineHost, EnginePart } from "./EnginePart.ts";
import { carryJoinToken, normalizeMediaServerUrl } from "./joinRules.ts";
import { mediaClient } from "./mediaClient.ts";
import { after, every, Reaction } from "./Reaction.ts";
import { errorMessageOf, isEngineFailure } from "./roomErrors.ts";
import { buildCallRoomOptions } from "./roomOptions.ts";
import { releasedCallRooms, RoomRun } from "./RoomRun.ts";
import { isRoomConnected, isDisconnected, isMediaCut, roomStateOf } from "./roomState.ts";

/** Each kind of failure is retried once. */
type Retry = "engine" | "signalling" | "disconnect" | "missingPeer";

const RECONNECT_DELAY_MS = 280;
const STABLE_AFTER_MS = 30_000;
const MISSING_PEER_MS = 1500;
const MEDIA_WATCH_MS = 1000;
/** For some seconds after connecting, the library swallows events about tracks. */
const REFRESH_FOLLOW_UPS_MS = [250, 1000, 2500, 5000];
const COMPACT_WINDOW_SUFFIX = ":desktop-mini";

/** Keeps a room connected for as long as the call record says that this device takes part. */
export class RoomConnection {
  state: RoomConnectionState = "idle";
  address = "";
  isInOtherTab = false;

  readonly #host: EngineHost;
  readonly #tellParts: (tell: (part: EnginePart) => void) => void;
  readonly #step = new Reaction();
  readonly #stability = new Reaction();
  readonly #peerWatch = new Reaction();
  readonly #usedRetries = new Set<Retry>();
  /** Raised to connect anew. */
  #attempt = 0;
  #token = "";
  #roomId = "";
  #roomName = "";
  /** An ended run stays here until its room is torn down. */
  #run: RoomRun | null = null;
  /** The newest room, torn down or not: leaving must reach what is still on its way into it. */
  #lastRoom: Room | null = null;

  constructor(host: EngineHost, tellParts: (tell: (part: EnginePart) => void) => void) {
    this.#host = host;
    this.#tellParts = tellParts;
  }

  get room(): Room | null {
    return this.#run?.isCurrent ? this.#run.room : null;
  }

  readonly retry = (): void => {
    if (!this.#host.joined) return;
    if (!this.address) this.#host.input.onConfigurationRetry?.();
    // What was muted in the other tab comes back muted.
    if (this.isInOtherTab) this.#tellParts((part) => part.left?.());
    this.#usedRetries.delete("signalling");
    this.#closeRoom();
    this.#clearErrors();
    this.#attempt++;
    this.#become("connecting");
  };

  sync(): void {
    const { input, facts, joined } = this.#host;
    const takesPart = joined && !facts.ended;
    this.#token = carryJoinToken(this.#token, input.call);
    this.#followAddress(takesPart);
    // A configuration that is read again during a call must leave the running room alone.
    const configuration = this.address ? "" : `${input.configurationPending}:${input.configurationError}`;

    this.#step.to([this.#attempt, takesPart, facts.ended, this.address, configuration, !this.#token], (signal) => {
      if (!takesPart) this.#leave();
      else if (!this.address) this.#waitForAddress();
      else if (!this.#token) this.#waitForToken();
      else this.#openRoom(signal);
    });
    this.#stability.to([this.room, isRoomConnected(this.room)], (signal) => {
      if (!isRoomConnected(this.room)) return;
      after(STABLE_AFTER_MS, signal, () => {
        for (const retry of ["engine", "signalling", "disconnect"] as const) this.#usedRetries.delete(retry);
      });
    });
    this.#peerWatch.to([facts.remoteParticipants, facts.conference, this.room, this.state], (signal) => {
      if (this.#isPeerMissing()) after(MISSING_PEER_MS, signal, () => this.#lookForPeer());
    });
  }

  #followAddress(takesPart: boolean): void {
    const { call, liveKitUrl } = this.#host.input;
    const differs = (held: string, given?: string) => Boolean(held && given && held !== given);
    const moved = differs(this.#roomId, call.room_id) || differs(this.#roomName, call.room_name);
    this.#roomId = call.room_id || this.#roomId;
    this.#roomName = call.room_name || this.#roomName;
    if (moved) this.#attempt++;
    const given = normalizeMediaServerUrl(liveKitUrl, isDesktop() ? null : location);
    if (given || moved || !takesPart) this.address = given;
  }

  #waitForAddress(): void {
    const { configurationPending, configurationError } = this.#host.input;
    this.#closeRoom();
    if (configurationPending) this.#become("connecting", "Загружаем настройки соединения…");
    else this.#become("failed", configurationError || "LiveKit не настроен: отсутствует URL медиасервиса.");
  }

  #waitForToken(): void {
    if (this.#run) this.#leave();
    const currentDeviceState = this.#host.input.call.current_device_state;
    this.#log("connect-room:waiting-for-token", { joined: true, roomState: this.state, currentDeviceState });
  }

  #openRoom(step: AbortSignal): void {
    this.#closeRoom();
    const run = new RoomRun(mediaClient.createRoom(buildCallRoomOptions(this.#host.facts.conference)));
    this.#run = run;
    this.#lastRoom = run.room;
    this.#host.clearError("room");
    this.#become("connecting");
    this.#tellParts((part) => part.roomCreated?.(run));
    this.#listen(run);

    let isFirstAttempt = true;
    run.on(RoomEvent.Disconnected, (reason) => {
      this.#log("room-disconnected");
      if (reason === DisconnectReason.DUPLICATE_IDENTITY) return this.#giveWay(run);
      if (reason === DisconnectReason.PARTICIPANT_REMOVED || reason === DisconnectReason.ROOM_DELETED)
        return this.#stayOut(run);
      // A conference lets the failed attempt itself decide.
      if (!(isFirstAttempt && this.#host.facts.conference)) this.#handleLoss(run, step);
    });
    void this.#connectCallRoom(run, step).finally(() => (isFirstAttempt = false));
  }

  #listen(run: RoomRun): void {
    const { room, signal } = run;
    const leavePage = () => void room.disconnect();
    window.addEventListener("pagehide", leavePage, { signal });
    document.addEventListener("freeze", leavePage, { signal });

    run.on(RoomEvent.ConnectionStateChanged, (state) => {
      this.#log("connection-state", state);
      this.#become(state === ConnectionState.SignalReconnecting ? this.state : roomStateOf(room));
      this.#refreshMedia(run, isRoomConnected(room));
    });
    every(MEDIA_WATCH_MS, signal, () => this.#followMedia(room));
    run.on(RoomEvent.Reconnected, () => this.#refreshMedia(run, false));
    run.on(RoomEvent.ParticipantConnected, () => this.#refreshMedia(run, true));

    const logTrack = (name: string) => (publication: TrackPublication) =>
      this.#log(name, { kind: publication.kind, source: publication.source, trackSid: publication.trackSid });
    run.on(RoomEvent.LocalTrackPublished, logTrack("local-track-published"));
    run.on(RoomEvent.LocalTrackUnpublished, logTrack("local-track-unpublished"));
  }

  /** Who is neither heard nor seen has to know it, and who is need not hear of lost signalling. */
  #followMedia(room: Room): void {
    if (room.state !== ConnectionState.Connected && room.state !== ConnectionState.SignalReconnecting) return;
    const state = isMediaCut(room) ? "reconnecting" : "connected";
    if (state !== this.state) this.#become(state);
  }

  async #connectCallRoom(run: RoomRun, step: AbortSignal): Promise<void> {
    const { room } = run;
    const { input, facts } = this.#host;
    this.#log("connect-room:start", {
      roomId: input.call.room_id,
      roomName: input.call.room_name,
      hasJoinToken: this.#token !== "",
      supportsVideoRoom: facts.usesMediaRoom,
      endpointStates: input.call.endpoints?.map((endpoint) => ({
        identity: endpoint.livekit_identity,
        state: endpoint.state,
        isCurrentDevice: endpoint.is_current_device,
        videoEnabled: endpoint.video_enabled,
        cameraMuted: endpoint.camera_muted,
      })),
    });
    try {
      if (facts.conference)
        await connectConferenceRoom(room, this.address, this.#token, { autoSubscribe: false }, run.signal);
      else await room.connect(this.address, this.#token);
    } catch (error) {
      this.#tellParts((part) => part.connectFailed?.(room, error));
      this.#log("connect-room:error", { message: errorMessageOf(error) });
      if (run.isCurrent) this.#handleFailure(error, step);
      return;
    }
    if (!run.isCurrent) {
      if (!isDisconnected(room)) tearDownCallRoom(room, releasedCallRooms.has(room));
      return;
    }
    this.#log("connect-room:connected", headcountOf(room));
    logCallRoster(this.#host.input.call, room, "connect-room-connected");
    this.#become("connected");
    this.#log("connect-room:published", {
      cameraEnabled: room.localParticipant.isCameraEnabled,
      microphoneEnabled: room.localParticipant.isMicrophoneEnabled,
      remoteParticipantCount: room.remoteParticipants.size,
    });
    this.#tellParts((part) => part.roomConnected?.(run));
    this.#refreshMedia(run, true);
  }

  #handleFailure(error: unknown, step: AbortSignal): void {
    const { conference } = this.#host.facts;
    const kinds: Retry[] = [];
    if (isEngineFailure(error)) kinds.push("engine");
    if (conference && isSignalTimeoutError(error)) kinds.push("signalling");

    if (kinds.some((kind) => !this.#usedRetries.has(kind))) {
      for (const kind of kinds) this.#usedRetries.add(kind);
      this.#closeRoom();
      this.#reconnectSoon("Переподключаем медиасоединение…", step);
      return;
    }
    if (conference) this.#closeRoom();
    if (kinds.includes("engine"))
      this.#become("failed", "Не удалось установить медиасоединение. Попробуйте переподключиться или сменить сеть.");
    else if (kinds.includes("signalling"))
      this.#become("failed", "Не удалось подключиться к конференции. Попробуйте переподключиться.");
    else this.#become("failed", errorMessageOf(error, "Не удалось подключиться к LiveKit"));
  }

  #handleLoss(run: RoomRun, step: AbortSignal): void {
    this.#tellParts((part) => part.roomLost?.(run.room));
    if (this.#usedRetries.has("disconnect")) return this.#become("failed");
    this.#usedRetries.add("disconnect");
    // Torn down only with the next step: a connect that is failing right now has yet to tell why.
    run.end();
    this.#reconnectSoon("Соединение с комнатой прервалось. Переподключаемся…", step);
  }

  /** The server wants this device out, and will tell why with the call's record. Only the user may try again. */
  #stayOut(run: RoomRun): void {
    this.#tellParts((part) => part.roomLost?.(run.room));
    this.#closeRoom();
    this.#become("failed", "Вас отключили от разговора. Если он продолжается, нажмите «Заново».");
  }

  /** Coming back by itself would put the other tab out in turn. */
  #giveWay(run: RoomRun): void {
    this.#tellParts((part) => part.roomLost?.(run.room));
    this.#tellParts((part) => part.left?.());
    this.#closeRoom({ stopScreenShare: true });
    this.#become("failed", "Звонок продолжается в другой вкладке. Чтобы вернуть его сюда, нажмите «Заново».");
    this.isInOtherTab = true;
  }

  #reconnectSoon(message: string, step: AbortSignal): void {
    this.#become("reconnecting", message);
    after(jitteredDelay(RECONNECT_DELAY_MS), step, () => {
      this.#attempt++;
      this.#host.changed();
    });
  }

  /** The server lists somebody as joined, and the room holds nobody but, perhaps, our own compact window. */
  #isPeerMissing(): boolean {
    const { room } = this;
    const { conference, remoteParticipants } = this.#host.facts;
    if (!room || !isRoomConnected(room) || conference || this.#usedRetries.has("missingPeer")) return false;
    const own = room.localParticipant.identity;
    return (
      remoteParticipants.some(({ state, livekit_identity }) => state === "joined" && livekit_identity !== own) &&
      room.remoteParticipants.keys().every((identity) => identity.endsWith(COMPACT_WINDOW_SUFFIX))
    );
  }

  #lookForPeer(): void {
    const run = this.#run;
    if (!run || !this.#isPeerMissing()) return;
    this.#usedRetries.add("missingPeer");
    const joinedEndpoints = this.#host.facts.remoteParticipants
      .filter(({ state }) => state === "joined")
      .map(({ livekit_identity, state }) => ({ identity: livekit_identity, state }));
    this.#log("peer-recovery:retry", { ...headcountOf(run.room), joinedEndpoints });
    // The desktop app never gives up a connected room.
    if (isDesktop()) this.#refreshMedia(run, true);
    else this.#attempt++;
    this.#host.changed();
  }

  #refreshMedia(run: RoomRun, withFollowUps: boolean): void {
    const refresh = () => {
      this.#tellParts((part) => part.mediaRefreshed?.(run.room));
      this.#host.changed();
    };
    refresh();
    if (withFollowUps) for (const ms of REFRESH_FOLLOW_UPS_MS) after(ms, run.signal, refresh);
  }

  #leave(): void {
    if (this.#lastRoom) releasedCallRooms.add(this.#lastRoom);
    this.#lastRoom = null;
    this.#tellParts((part) => part.left?.());
    this.#closeRoom({ stopScreenShare: true });
    this.#clearErrors();
    this.#become("idle");
  }

  #clearErrors(): void {
    this.#host.clearError();
    this.#host.clearError("room");
  }

  #closeRoom({ stopScreenShare = false } = {}): void {
    const run = this.#run;
    if (!run) return;
    this.#run = null;
    run.end();
    this.#tellParts((part) => part.roomClosing?.(run.room));
    tearDownCallRoom(run.room, stopScreenShare);
  }

  #become(state: RoomConnectionState, message?: string): void {
    this.state = state;
    this.isInOtherTab = false;
    if (message) this.#host.showError("room", message);
    this.#host.changed();
  }

  #log(name: string, details?: unknown): void {
    logCallStep(this.#host.input.call.id, name, details);
  }
}

function headcountOf(room: Room) {
  return { localIdentity: room.localParticipant.identity, remoteParticipantCount: room.remoteParticipants.size };
}

/** A screen capture that is spared can be shown again in the next room without asking the user. */
function tearDownCallRoom(room: Room, stopScreenShare = true): void {
  room.removeAllListeners();
  stopLocalRoomTracks(room, stopScreenShare);
  for (const participant of room.remoteParticipants.values())
    for (const { track } of participant.trackPublications.values()) track?.detach();
  room.disconnect(stopScreenShare).catch((error: unknown) => console.warn("[call] disconnecting failed", error));
}

function stopLocalRoomTracks(room: Room, stopScreenShare = true): void {
  for (const { track, source } of room.localParticipant.trackPublications.values()) {
    const isScreen = source === Track.Source.ScreenShare || source === Track.Source.ScreenShareAudio;
    if (!track || (isScreen && !stopScreenShare)) continue;
    track.mediaStreamTrack.enabled = false;
    track.stop();
  }
}
