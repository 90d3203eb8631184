import { RoomEvent } from "livekit-client";
import { createStore } from "zustand/vanilla";
import { messageOf } from "../../../shared/untrusted.ts";
import { hearAnnotations } from "../../calls/drawing/screen/annotationMessages.ts";
import { mediaClient } from "../../calls/engine/room/mediaClient.ts";
import { RoomRun } from "../../calls/engine/room/RoomRun.ts";
import { recordingParticipant, type RecordingParticipant } from "./recordingParticipant.ts";

interface RecordingState {
  /** By identity, so that their places do not depend on who came first. */
  readonly participants: readonly RecordingParticipant[];
  readonly speaking: readonly string[];
  readonly connected: boolean;
  /** Stands over the stage. After the end there is none, and the last picture stays. */
  readonly status: string;
}

type AnnotationListener = (sender: string, message: unknown) => void;

const FIRST_PICTURE_MS = 400;
const ROOM_CHANGES = [
  RoomEvent.ParticipantConnected,
  RoomEvent.ParticipantDisconnected,
  RoomEvent.TrackPublished,
  RoomEvent.TrackSubscribed,
  RoomEvent.TrackUnpublished,
  RoomEvent.TrackUnsubscribed,
  RoomEvent.TrackMuted,
  RoomEvent.TrackUnmuted,
  RoomEvent.ParticipantNameChanged,
  RoomEvent.ParticipantMetadataChanged,
  RoomEvent.ActiveSpeakersChanged,
] as const;

/** The recorder's place in a media room. It only watches, and tells the recorder by console lines when to film. */
export class RecordingRoom {
  readonly store = createStore<RecordingState>(() => ({
    participants: [],
    speaking: [],
    connected: false,
    status: "Подключение к записи...",
  }));
  readonly #annotationListeners = new Set<AnnotationListener>();

  /** For the marks on a shared screen. Gives the way to stop hearing. */
  hearAnnotations(listener: AnnotationListener): () => void {
    this.#annotationListeners.add(listener);
    return () => void this.#annotationListeners.delete(listener);
  }

  /** Gives the way to leave, which is no end of the recording by itself. */
  join(address: string, token: string): () => void {
    // The recording is what this page shows, so it takes every picture in full.
    const room = mediaClient.createRoom({ adaptiveStream: false, dynacast: false });
    const run = new RoomRun(room);
    let start: ReturnType<typeof setTimeout> | undefined;

    const rebuild = () =>
      this.store.setState({
        participants: [...room.remoteParticipants.values()]
          .map(recordingParticipant)
          .toSorted((one, other) => one.identity.localeCompare(other.identity)),
        speaking: room.activeSpeakers.map(({ identity }) => identity),
      });
    const connected = () => {
      rebuild();
      this.store.setState({ connected: true, status: "" });
      start ??= setTimeout(() => console.log("START_RECORDING"), FIRST_PICTURE_MS);
    };

    run.on(RoomEvent.Connected, connected);
    run.on(RoomEvent.Reconnected, connected);
    run.on(RoomEvent.Disconnected, () => {
      this.store.setState({ connected: false });
      console.log("END_RECORDING");
    });
    for (const change of ROOM_CHANGES) run.on(change, rebuild);
    hearAnnotations(run, (sender, message) => {
      for (const hear of this.#annotationListeners) hear(sender, message);
    });
    room.connect(address, token, { autoSubscribe: true }).catch((error: unknown) => {
      if (run.isCurrent) this.store.setState({ status: messageOf(error) || "Не удалось подключиться к записи" });
    });

    return () => {
      clearTimeout(start);
      run.end();
      void room.disconnect();
    };
  }
}
