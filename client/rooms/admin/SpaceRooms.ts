import { createStore } from "zustand/vanilla";
import { apiListSpaceRooms, apiRoomAdminAction } from "../../core/endpoints/rooms.ts";
import { describeFailure } from "../../core/requests/networkErrors.ts";
import { startPeriodicTask } from "../../core/scheduling/periodicTask.ts";
import { savedMeanwhile } from "../../frame/forms/savedMeanwhileRules.ts";
import type { FailurePage } from "../../frame/forms/useTellFailure.ts";
import { keptForms } from "../../frame/forms/oldTyped.ts";
import type { SpaceRoom } from "../../records/meetingRoom.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin, type Login } from "../../session/login.ts";
import { createOnce, unansweredOf, type Listed } from "../../core/requests/createOnce.ts";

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
export type RoomAdminAction = "delete" | "enroll" | "authorize-configuration" | "enable" | "disable" | "unenroll";

const READ_PAUSE_MS = 10_000;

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
  readonly #page: FailurePage;

  constructor(app: AppRuntime, spaceId: string) {
    this.#app = app;
    this.#spaceId = spaceId;
    this.#page = app.resource(keptForms).pageOf(`rooms:${spaceId}`);
  }

  /** Reads them again and again. Gives the way to stop. */
  watch(): () => void {
    const task = startPeriodicTask(async (signal) => {
      const login = currentLogin(this.#app);
      if (!login) return;
      await this.#refresh(login, () => !signal.aborted && login.isCurrent());
    }, READ_PAUSE_MS);
    const leave = this.#page.enter();
    return () => {
      leave();
      task.stop();
    };
  }

  create(name: string): Promise<boolean> {
    return this.#run(async (login) => {
      const list = async (): Promise<Listed[]> =>
        ((await this.#read(login)).rooms ?? []).map(({ id, name: title }) => ({ id, title }));
      await createOnce<unknown, Listed>(unansweredOf(this.#app, `room:${this.#spaceId}`), {
        title: name,
        before: (this.store.getState().rooms ?? []).map(({ id, name: title }) => ({ id, title })),
        create: () => apiRoomAdminAction(login.accessToken, this.#spaceId, undefined, "create", { name }),
        list,
        // The name may have been changed since the request that made it.
        adopt: ({ id }) => apiRoomAdminAction(login.accessToken, this.#spaceId, id, "rename", { name }),
      });
    });
  }

  /** When a colleague has changed the name that was `shown`, theirs is only shown. */
  async rename(roomId: string, name: string, shown: string): Promise<boolean> {
    let isSaved = false;
    const isAnswered = await this.#run(async (login) => {
      const now = (await this.#read(login)).rooms?.find(({ id }) => id === roomId);
      isSaved = savedMeanwhile({ name: shown }, { name }, { name: now?.name ?? shown }) !== null;
      if (isSaved) await apiRoomAdminAction(login.accessToken, this.#spaceId, roomId, "rename", { name });
    });
    return isAnswered && isSaved;
  }

  /** Tells whether it was done. */
  act(roomId: string, action: RoomAdminAction, body?: object): Promise<boolean> {
    return this.#run((login) => apiRoomAdminAction(login.accessToken, this.#spaceId, roomId, action, body));
  }

  async #run(work: (login: Login) => Promise<unknown>): Promise<boolean> {
    const login = currentLogin(this.#app);
    if (!login || this.store.getState().busy) return false;
    this.store.setState({ busy: true, actionError: "" });
    this.#page.dropFailure();
    try {
      await work(login);
      // It is done, even if the list cannot be read now: repeated, it would be done twice.
      await this.#refresh(login, login.isCurrent);
      return true;
    } catch (failure) {
      const whatFailed = "Действие не выполнено. Проверьте срок кода и права администратора, затем повторите.";
      this.store.setState({ actionError: describeFailure(failure, whatFailed) });
      this.#page.tellFailure(failure, "Не удалось изменить переговорную");
      return false;
    } finally {
      this.store.setState({ busy: false });
    }
  }

  async #refresh(login: Login, isWanted: () => boolean): Promise<void> {
    try {
      const read = await this.#read(login);
      if (isWanted()) this.store.setState({ ...read, loadError: "" });
    } catch (failure) {
      if (!isWanted()) return;
      const whatFailed = "Не удалось загрузить переговорные. Проверьте доступ к пространству.";
      this.store.setState(({ rooms }) => ({ rooms: rooms ?? [], loadError: describeFailure(failure, whatFailed) }));
    }
  }

  async #read({ accessToken }: Login): Promise<Pick<SpaceRoomsState, "rooms" | "enabled">> {
    const { rooms = [], enabled = false } = await apiListSpaceRooms(accessToken, this.#spaceId);
    return { rooms, enabled };
  }
}
