import { type AppRuntime, defineResource } from "../../runtime/runtime.ts";
import type { Login } from "../../session/login.ts";
import { localCallMedia } from "./callIntake.ts";
import { callView, closeCallPanel } from "./callView.ts";
import { leaveQuietly } from "./unheardLeaves.ts";

/** On the way into a call or conference, from the user's press to the server's answer. */
export interface Entry {
  /** The user has pressed for another one since, and is in it. */
  isOvertaken(): boolean;
  complete(): void;
}

const entries = defineResource("callEntries", "account", () => ({ begun: 0, completed: 0 }));

export function beginEntry(app: AppRuntime): Entry {
  const order = app.resource(entries);
  const place = ++order.begun;
  return {
    isOvertaken: () => place < order.completed,
    complete: () => (order.completed = place),
  };
}

/** A device is in one call at a time. */
export function leaveInterruptedSession(app: AppRuntime, login: Login): void {
  const { interrupted } = app.slice(callView).get();
  if (!interrupted) return;
  closeCallPanel(app, interrupted.sessionId);
  app.resource(localCallMedia).delete(interrupted.sessionId);
  leaveQuietly(app, login, interrupted);
}
