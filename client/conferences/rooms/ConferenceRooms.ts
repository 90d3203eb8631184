import { createStore } from "zustand/vanilla";
import type { RoomParticipant } from "../../../shared/rooms/roomRecords.ts";
import { setConferences } from "../../calls/state/conferences/conferenceIntake.ts";
import { conferences } from "../../calls/state/conferenceState.ts";
import { apiConferenceRoomAction, apiListConferenceRooms } from "../../core/endpoints/rooms.ts";
import { secureUuid } from "../../core/requests/secureUuid.ts";
import { type PeriodicTask, startPeriodicTask } from "../../core/scheduling/periodicTask.ts";
import type { MeetingRoom, RoomAction } from "../../records/meetingRoom.ts";
import { keepIfSame } from "../../records/sameRecord.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin, type Login } from "../../session/login.ts";

interface ConferenceRoomsState {
  rooms: readonly MeetingRoom[];
  /** Those that take part, are invited, or ask to come in. */
  participants: readonly RoomParticipant[];
  /** Rooms can be added to this meeting. */
  enabled: boolean;
  busy: boolean;
  actionError: string;
  loadError: string;
}

const READ_PAUSE_MS = 5000;

/** The meeting rooms of one session, for whoever manages them. */
export class ConferenceRooms {
  readonly store = createStore<ConferenceRoomsState>(() => ({
    rooms: [],
    participants: [],
    enabled: false,
    busy: false,
    actionError: "",
    loadError: "",
  }));
  readonly #app: AppRuntime;
  readonly #sessionId: string;
  #reading: PeriodicTask | undefined;

  constructor(app: AppRuntime, sessionId: string) {
    this.#app = app;
    this.#sessionId = sessionId;
  }

  /** Reads them again and again. Gives the way to stop. */
  watch(): () => void {
    const task = (this.#reading = startPeriodicTask(async (signal) => {
      const login = currentLogin(this.#app);
      if (!login) return;
      try {
        if (await this.#read(login, signal)) this.store.setState({ loadError: "" });
      } catch {
        const loadError = "Не удалось загрузить переговорные. Проверьте права управления конференцией.";
        if (!signal.aborted) this.store.setState({ loadError });
      }
    }, READ_PAUSE_MS));
    return () => task.stop();
  }

  /** Ahead of time, when there is news of the conference. */
  refresh(): void {
    this.#reading?.trigger();
  }

  /** The server refuses what was meant for an earlier state of the room. Tells whether it was done. */
  async act(roomId: string, action: RoomAction, participant?: RoomParticipant): Promise<boolean> {
    const login = currentLogin(this.#app);
    if (!login || this.store.getState().busy) return false;
    this.store.setState({ busy: true, actionError: "" });
    try {
      await apiConferenceRoomAction(login.accessToken, this.#sessionId, {
        request_key: secureUuid(),
        session_id: this.#sessionId,
        room_id: roomId,
        generation: participant?.generation ?? 0,
        revision: participant?.revision ?? 0,
        action,
      });
      await this.#read(login);
      return true;
    } catch {
      const actionError = "Состояние изменилось или действие недоступно. Дождитесь обновления и повторите.";
      this.store.setState({ actionError });
      return false;
    } finally {
      this.store.setState({ busy: false });
    }
  }

  async #read(login: Login, signal?: AbortSignal): Promise<boolean> {
    const reply = await apiListConferenceRooms(login.accessToken, this.#sessionId);
    if (signal?.aborted || !login.isCurrent()) return false;
    const { rooms = [], room_participants: all = [], enabled = false } = reply;
    const participants = all.filter(({ state }) => state !== "stopped");
    this.store.setState({ rooms, participants, enabled });
    this.#tellConference(all);
    return true;
  }

  /** The stage and the counts beside it know the rooms from the conference's record. */
  #tellConference(participants: RoomParticipant[]): void {
    const { list } = this.#app.slice(conferences).get();
    const held = list.find(({ active_session_id }) => active_session_id === this.#sessionId);
    const next = held && keepIfSame(held, { ...held, room_participants: participants });
    if (next && next !== held) {
      setConferences(
        this.#app,
        list.map((conference) => (conference === held ? next : conference)),
      );
    }
  }
}
