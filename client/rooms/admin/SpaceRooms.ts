import { createStore } from "zustand/vanilla";
import { apiListSpaceRooms, apiRoomAdminAction } from "../../core/endpoints/rooms.ts";
import { startPeriodicTask } from "../../core/scheduling/periodicTask.ts";
import type { SpaceRoom } from "../../records/meetingRoom.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin, type Login } from "../../session/login.ts";

interface SpaceRoomsState {
  /** Null until the first reading has ended, in whatever way. */
  rooms: readonly SpaceRoom[] | null;
  /** The server takes new computers. */
  enabled: boolean;
  busy: boolean;
  actionError: string;
  loadError: string;
}

/** What an administrator does to one room. */
export type RoomAdminAction =
  | "rename"
  | "delete"
  | "enroll"
  | "authorize-configuration"
  | "enable"
  | "disable"
  | "unenroll";

const READ_PAUSE_MS = 10_000;
const ACTION_FAILED = "Действие не выполнено. Проверьте срок кода и права администратора, затем повторите.";

/** The meeting rooms of one space, and what its administrators do to them, one thing at a time. */
export class SpaceRooms {
  readonly store = createStore<SpaceRoomsState>(() => ({
    rooms: null,
    enabled: false,
    busy: false,
    actionError: "",
    loadError: "",
  }));
  readonly #app: AppRuntime;
  readonly #spaceId: string;
  #isShown = false;

  constructor(app: AppRuntime, spaceId: string) {
    this.#app = app;
    this.#spaceId = spaceId;
  }

  /** Reads them again and again. Gives the way to stop. */
  watch(): () => void {
    const task = startPeriodicTask(async (signal) => {
      const login = currentLogin(this.#app);
      if (!login) return;
      await this.#refresh(login, () => !signal.aborted && login.isCurrent());
    }, READ_PAUSE_MS);
    this.#isShown = true;
    return () => {
      this.#isShown = false;
      task.stop();
    };
  }

  create(name: string): Promise<boolean> {
    return this.#run((login) => apiRoomAdminAction(login.accessToken, this.#spaceId, undefined, "create", { name }));
  }

  /** Tells whether it was done. */
  act(roomId: string, action: RoomAdminAction, body?: object): Promise<boolean> {
    return this.#run((login) => apiRoomAdminAction(login.accessToken, this.#spaceId, roomId, action, body));
  }

  async #run(work: (login: Login) => Promise<unknown>): Promise<boolean> {
    const login = currentLogin(this.#app);
    if (!login || this.store.getState().busy) return false;
    this.store.setState({ busy: true, actionError: "" });
    try {
      await work(login);
      // It is done, even if the list cannot be read now: repeated, it would be done twice.
      await this.#refresh(login, login.isCurrent);
      return true;
    } catch {
      this.store.setState({ actionError: ACTION_FAILED });
      if (!this.#isShown && login.isCurrent()) this.#app.do.status.setErrorText(ACTION_FAILED);
      return false;
    } finally {
      this.store.setState({ busy: false });
    }
  }

  async #refresh(login: Login, isWanted: () => boolean): Promise<void> {
    try {
      const read = await this.#read(login);
      if (isWanted()) this.store.setState({ ...read, loadError: "" });
    } catch {
      if (!isWanted()) return;
      this.store.setState(({ rooms }) => ({
        rooms: rooms ?? [],
        loadError: "Не удалось загрузить переговорные. Проверьте доступ к пространству.",
      }));
    }
  }

  async #read({ accessToken }: Login): Promise<Pick<SpaceRoomsState, "rooms" | "enabled">> {
    const { rooms = [], enabled = false } = await apiListSpaceRooms(accessToken, this.#spaceId);
    return { rooms, enabled };
  }
}
