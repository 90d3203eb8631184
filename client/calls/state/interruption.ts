import { askToConfirm } from "../../look/overlays/questions.tsx";
import { type AppRuntime, defineResource } from "../../runtime/runtime.ts";
import { currentUserId, type Login, loginSignal } from "../../session/login.ts";
import { localCallMedia } from "./callIntake.ts";
import { callTitle, conferenceTitle } from "./callTexts.ts";
import { activeCallOf, callView, closeCallPanel, conversationInPanel, endInterruptionQuestion } from "./callView.ts";
import { activeConferenceOf } from "./conferenceState.ts";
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

/** Asked at every press that leads into a call or conference, since that ends the one which this device is in. */
export async function mayInterrupt(app: AppRuntime, nextId = ""): Promise<boolean> {
  const held = conversationInPanel(app);
  if (!held || held.sessionId === nextId) return true;
  const call = activeCallOf(app);
  const title = call ? callTitle(call, currentUserId(app)) : conferenceTitle(activeConferenceOf(app) ?? {});
  return askToConfirm({
    title: `Выйти из звонка «${title}»?`,
    confirmLabel: "Выйти и продолжить",
    // The banners stand in front of the question, and the last press counts.
    signal: AbortSignal.any([loginSignal(app), endInterruptionQuestion(app)]),
  });
}

/** A device is in one call at a time. */
export function leaveInterruptedSession(app: AppRuntime, login: Login): void {
  const { interrupted } = app.slice(callView).get();
  if (!interrupted) return;
  closeCallPanel(app, interrupted.sessionId);
  app.resource(localCallMedia).delete(interrupted.sessionId);
  leaveQuietly(app, login, interrupted);
}
