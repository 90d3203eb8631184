import { createStore } from "zustand/vanilla";
import type { RoomParticipant, RoomParticipantState } from "../../../shared/rooms/roomRecords.ts";
import { setConferences } from "../../calls/state/conferences/conferenceIntake.ts";
import { conferences } from "../../calls/state/conferences/conferenceState.ts";
import { apiConferenceRoomAction, apiListConferenceRooms } from "../../core/endpoints/rooms.ts";
import { describeFailure } from "../../core/requests/networkErrors.ts";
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
  /** What has come of the last invitation, or of a room that is gone. */
  notice: string;
  actionError: string;
  loadError: string;
}

const READ_PAUSE_MS = 5000;
const INVITED = "Приглашение отправлено.";
const LEFT = "больше не в конференции";

/** By what it did before, unless it was in the meeting. */
const PARTINGS: { [State in RoomParticipantState]?: string } = {
  requested: "больше не просит разрешения войти",
  invited: "не приняла приглашение",
};

/** The meeting rooms of one session, for whoever manages them. */
export class ConferenceRooms {
  readonly store = createStore<ConferenceRoomsState>(() => ({
    rooms: [],
    participants: [],
    enabled: false,
    busy: false,
    notice: "",
    actionError: "",
    loadError: "",
  }));
  readonly #app: AppRuntime;
  readonly #sessionId: string;
  #reading: PeriodicTask | undefined;
  /** The participations that were ended here, which is no news. Some take their time. */
  readonly #removed = new Set<string>();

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
      } catch (failure) {
        const whatFailed = "Не удалось загрузить переговорные. Проверьте права управления конференцией.";
        if (!signal.aborted) this.store.setState({ loadError: describeFailure(failure, whatFailed) });
      }
    }, READ_PAUSE_MS));
    return () => {
      this.#reading = undefined;
      task.stop();
    };
  }

  /** Ahead of time, when there is news of the conference. */
  refresh(): void {
    this.#reading?.trigger();
  }

  /** The server refuses what was meant for an earlier state of the room. Tells whether it was done. */
  async act(roomId: string, action: RoomAction, participant?: RoomParticipant): Promise<boolean> {
    const login = currentLogin(this.#app);
    if (!login || this.store.getState().busy) return false;
    this.store.setState({ busy: true, notice: "", actionError: "" });
    if (participant && action === "remove") this.#removed.add(keyOf(participant));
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
      if (action === "invite") this.store.setState({ notice: INVITED });
      return true;
    } catch (failure) {
      if (participant && action === "remove") this.#removed.delete(keyOf(participant));
      const whatFailed = "Состояние изменилось или действие недоступно. Дождитесь обновления и повторите.";
      this.store.setState({ actionError: describeFailure(failure, whatFailed) });
      // Whoever has closed the panel by now waits for the room in vain.
      if (!this.#reading && login.isCurrent())
        this.#app.do.status.showFailedAction(failure, "Не удалось выполнить действие с переговорной");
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
    this.store.setState((held) => ({ rooms, participants, enabled, notice: this.#noticeAfter(held, participants) }));
    this.#tellConference(all);
    return true;
  }

  #noticeAfter({ participants: before, notice }: ConferenceRoomsState, now: readonly RoomParticipant[]): string {
    const stateOf = (one: RoomParticipant) => now.find((other) => keyOf(one) === keyOf(other))?.state;
    const gone = before.find((one) => !stateOf(one) && !this.#removed.has(keyOf(one)));
    if (gone) return `Переговорная ${gone.name ? `«${gone.name}» ` : ""}${PARTINGS[gone.state] ?? LEFT}.`;
    const isAnswered = before.some((one) => one.state === "invited" && stateOf(one) !== "invited");
    return notice === INVITED && isAnswered ? "" : notice;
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

/** Of one participation: each invitation of a room begins another. */
function keyOf({ room_id, generation }: RoomParticipant): string {
  return `${room_id}:${generation}`;
}
