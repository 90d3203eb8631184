import type { RealtimeEventHandler } from "../../frame/contributions.ts";
import { type AppRuntime, defineResource, type Feature } from "../../runtime/runtime.ts";
import { isConnected } from "../../session/login.ts";

/** Something about polls may have changed. A notice that names nothing concerns them all. */
export interface PollNotice {
  readonly conversation_id?: string;
  readonly poll_id?: string;
}

type PollListener = (notice: PollNotice) => void;

const relayChatEvent: RealtimeEventHandler = (app, { conversation_id }) => {
  if (conversation_id) notifyPollsChanged(app, { conversation_id });
};

const relayPollRealtimeEvent: RealtimeEventHandler = (app, event, session) => {
  const { content_kind, deleted_for_all } = event.payload ?? {};
  if (content_kind === "poll" || content_kind === "deleted" || deleted_for_all) relayChatEvent(app, event, session);
};

const pollRelay: Feature = {
  events: {
    "poll.updated"(app, { conversation_id, payload }) {
      const poll_id = typeof payload?.poll_id === "string" ? payload.poll_id : undefined;
      notifyPollsChanged(app, { conversation_id, poll_id });
    },
    "messages.hidden": relayChatEvent,
    "conversation.cleared": relayChatEvent,
    "conversation.visibility_updated": relayChatEvent,
    "message.created": relayPollRealtimeEvent,
    "message.updated": relayPollRealtimeEvent,
  },
  effects: [
    {
      id: "polls.socketOpened",
      inputs: (app) => [isConnected(app)],
      run: (app) => void (isConnected(app) && notifyPollsChanged(app)),
    },
  ],
};

/** Until a poll is shown nobody listens, so the relay joins only then and costs a start nothing. */
const listeners = defineResource("pollListeners", "device", (app) => {
  app.add(pollRelay);
  return new Set<PollListener>();
});

export function notifyPollsChanged(app: AppRuntime, notice: PollNotice = {}): void {
  for (const listener of app.resource(listeners)) listener(notice);
}

/** The return of the network, or of the user to the window, comes as a notice about every poll. */
export function subscribePollsChanged(app: AppRuntime, listener: PollListener, signal: AbortSignal): void {
  const all = app.resource(listeners);
  all.add(listener);
  signal.addEventListener("abort", () => all.delete(listener));
  window.addEventListener("online", () => listener({}), { signal });
  window.addEventListener("focus", () => listener({}), { signal });
  window.addEventListener("visibilitychange", () => document.hidden || listener({}), { signal });
}
