import { createStore } from "zustand/vanilla";
import {
  apiCancelConferenceInvitation,
  apiGetConferenceRoster,
  apiInviteToConference,
} from "../../core/endpoints/conferenceSessions.ts";
import { describeFailure } from "../../core/requests/networkErrors.ts";
import { secureUuid } from "../../core/requests/secureUuid.ts";
import { startPeriodicTask } from "../../core/scheduling/periodicTask.ts";
import type { RosterInviteMode, RosterSnapshot } from "../../records/conferenceSession.ts";
import { isSameRecord } from "../../records/sameRecord.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin } from "../../session/login.ts";
import { mayInvite, mergeRosterPages } from "./rosterRules.ts";

export interface RosterView {
  roster: RosterSnapshot | null;
  readError: string;
  actionError: string;
  /** Whom a call is just being started or stopped for. */
  busyUserId: string;
}

/** An invitation that the server may have carried out although its answer was lost. */
interface PendingInvitation {
  key: string;
  userId: string;
  mode: RosterInviteMode;
  /** The person's, before the first try. */
  generation: number;
}

const POLL_MS = 3000;

/** Who belongs to one meeting, read again and again while somebody looks, and the calls to those who are missing. */
export class RosterReader {
  readonly view = createStore<RosterView>(() => ({ roster: null, readError: "", actionError: "", busyUserId: "" }));
  readonly #app: AppRuntime;
  readonly #sessionId: string;
  readonly #pending = new Map<string, PendingInvitation>();
  #reading: Promise<void> | undefined;
  #isOutdated = false;
  #isWatching = false;

  constructor(app: AppRuntime, sessionId: string) {
    this.#app = app;
    this.#sessionId = sessionId;
  }

  /** Gives the function that ends it. */
  watch(): () => void {
    this.#isWatching = true;
    const poll = startPeriodicTask(() => this.refresh(), POLL_MS);
    return () => {
      this.#isWatching = false;
      poll.stop();
    };
  }

  /** Ends when an answer has come that was asked for after this. */
  refresh(): Promise<void> {
    if (this.#reading) this.#isOutdated = true;
    return (this.#reading ??= this.#read().finally(() => (this.#reading = undefined)));
  }

  /** Tells whether the person is being called now. */
  invite(userId: string, mode: RosterInviteMode): Promise<boolean> {
    return this.#act(userId, "Не удалось пригласить участника", async (token) => {
      const id = `${mode}:${userId}`;
      const pending = this.#pending.get(id) ?? {
        key: secureUuid(),
        userId,
        mode,
        generation: this.#generationOf(userId),
      };
      this.#pending.set(id, pending);
      await apiInviteToConference(token, this.#sessionId, userId, mode, pending.key);
      this.#pending.delete(id);
    });
  }

  cancel(userId: string, generation: number): Promise<boolean> {
    return this.#act(userId, "Не удалось прекратить вызов", (token) =>
      apiCancelConferenceInvitation(token, this.#sessionId, userId, generation),
    );
  }

  async #act(userId: string, whatFailed: string, request: (token: string) => Promise<unknown>): Promise<boolean> {
    const login = currentLogin(this.#app);
    if (!login || !this.#isWatching || this.view.getState().busyUserId) return false;
    this.#set({ busyUserId: userId, actionError: "" });
    let actionError = "";
    try {
      await request(login.accessToken);
    } catch (error) {
      actionError = describeFailure(error, whatFailed);
      // Whoever has closed the list by now waits for that person in vain.
      if (!this.#isWatching && login.isCurrent()) this.#app.do.status.showFailedAction(error, whatFailed);
    }
    await this.refresh();
    this.#set({ busyUserId: "", actionError });
    return actionError === "";
  }

  async #read(): Promise<void> {
    do {
      this.#isOutdated = false;
      const login = currentLogin(this.#app);
      if (!login || !this.#isWatching) return;
      try {
        const roster = await this.#readPages(login.accessToken);
        if (!this.#isWatching || !login.isCurrent()) return;
        this.#forgetDone(roster);
        this.#set({ roster, readError: "" });
      } catch (error) {
        this.#set({ readError: describeFailure(error, "Не удалось обновить участников") });
      }
    } while (this.#isOutdated);
  }

  async #readPages(token: string): Promise<RosterSnapshot> {
    const pages: RosterSnapshot[] = [];
    for (let offset: number | undefined = 0; offset !== undefined;) {
      const page: RosterSnapshot = await apiGetConferenceRoster(token, this.#sessionId, offset);
      pages.push(page);
      // A page that leads back would be read for ever.
      offset = (page.next_offset ?? 0) > offset ? page.next_offset : undefined;
    }
    return mergeRosterPages(pages);
  }

  /** A newer call shows that the one without an answer was made, so the next press is a call of its own. */
  #forgetDone(roster: RosterSnapshot): void {
    for (const [id, { userId, mode, generation }] of this.#pending) {
      const person = roster.participants?.find(({ user_id }) => user_id === userId);
      if (person && person.invitation_generation > generation && mayInvite(roster, userId, mode)) {
        this.#pending.delete(id);
      }
    }
  }

  #generationOf(userId: string): number {
    const { participants = [] } = this.view.getState().roster ?? {};
    return participants.find(({ user_id }) => user_id === userId)?.invitation_generation ?? 0;
  }

  #set(change: Partial<RosterView>): void {
    const held = this.view.getState();
    if (this.#isWatching && !isSameRecord(held, { ...held, ...change })) this.view.setState(change);
  }
}
