import { createAccountTimer } from "../../runtime/accountTimer.ts";
import { apiGetOwnStatus } from "../../core/endpoints/statuses.ts";
import { CallActivityTracker } from "../../core/presence/CallActivityTracker.ts";
import type { AuthSession } from "../../records/session.ts";
import type { AvailabilityStatus, OwnStatusReply } from "../../records/status.ts";
import { defineResource, type AppRuntime, type Effect } from "../../runtime/runtime.ts";
import { isAdmitted } from "../terms/termsState.ts";
import { applyAvailabilityStatus } from "../record/sessionRecordRules.ts";
import { currentSession } from "../sessionState.ts";
import { ownStatus } from "./ownStatus.ts";
import type { CallActivityEvent, StatusEvent } from "./statusEvents.ts";

const POLL_MS = 30_000;
const EDITOR_TRUST_MS = 60_000;
/** The tracker keeps several people apart; here it has only one. */
const OWNER = "owner";

const ownCalls = defineResource("ownCallActivity", "account", (app) => ({
  tracker: new CallActivityTracker(),
  expiry: createAccountTimer(app),
}));

export const ownStatusEffect: Effect = {
  id: "availability.pollOwnStatus",
  inputs: (app) => [currentSession(app)?.accessToken, isAdmitted(app)],
  run(app) {
    const token = currentSession(app)?.accessToken;
    if (!token || !isAdmitted(app)) return;
    const poll = pollEditorAvailability(
      () => readOwnStatus(app, token),
      (statusEditorEnabled) => app.slice(ownStatus).set({ statusEditorEnabled }),
    );
    window.addEventListener("focus", poll.refresh);
    return () => {
      window.removeEventListener("focus", poll.refresh);
      poll.dispose();
      app.resource(ownCalls).tracker.clear();
      publishOwnCallActivity(app);
    };
  },
};

/** A replayed event may be older than the status it would replace, so the server is asked instead. */
export function applyOwnStatusEvent(app: AppRuntime, event: StatusEvent, token: string): void {
  if (event.replayed) return rereadOwnStatus(app, token);
  const { replayed: _replayed, status_revision: revision, ...status } = event;
  app.do.session.updateSession((session) => applyAvailabilityStatus(session, token, { ...status, revision }));
}

export function applyOwnCallActivityEvent(app: AppRuntime, event: CallActivityEvent, token: string): void {
  const { tracker } = app.resource(ownCalls);
  // A hair earlier than now: the read that follows may start within the same tick of a coarse clock.
  if (!tracker.invalidate(OWNER, performance.now() - 0.001, event.call_activity?.revision, event.replayed)) return;
  publishOwnCallActivity(app);
  rereadOwnStatus(app, token);
}

/** For the poll: an answer that says nothing new must not cause a write to the session's store. */
function applyAvailabilityStatusIfChanged(
  session: AuthSession,
  token: string,
  status: AvailabilityStatus,
  serverTime?: string,
): AuthSession {
  const held = session.availabilityStatus;
  const isSame = held
    ? JSON.stringify(held) === JSON.stringify(status)
    : status.kind === "available" && !status.revision && !status.message;
  return isSame ? session : applyAvailabilityStatus(session, token, status, serverTime);
}

/** Reads the own status again and again. The way to its editor is open only on the strength of a recent answer. */
function pollEditorAvailability(read: () => Promise<OwnStatusReply>, setEnabled: (enabled: boolean) => void) {
  let active = true;
  let reading = false;
  let trust: ReturnType<typeof setTimeout> | undefined;

  async function tick() {
    if (reading) return;
    reading = true;
    const reply = await read().catch(() => undefined);
    reading = false;
    if (!active) return;
    setEnabled(reply?.editor_enabled === true);
    clearTimeout(trust);
    trust = setTimeout(() => setEnabled(false), EDITOR_TRUST_MS);
  }

  const refresh = () => void tick();
  const interval = setInterval(refresh, POLL_MS);
  refresh();
  return {
    refresh,
    dispose() {
      active = false;
      clearInterval(interval);
      clearTimeout(trust);
      setEnabled(false);
    },
  };
}

async function readOwnStatus(app: AppRuntime, token: string): Promise<OwnStatusReply> {
  const requestStart = performance.now();
  const reply = await apiGetOwnStatus(token);
  const { status, server_time, call_activity } = reply;
  if (currentSession(app)?.accessToken !== token) return reply;
  const { tracker } = app.resource(ownCalls);
  tracker.snapshot(OWNER, call_activity, requestStart, Date.parse(server_time ?? ""), performance.now());
  publishOwnCallActivity(app);
  if (status)
    app.do.session.updateSession((held) => applyAvailabilityStatusIfChanged(held, token, status, server_time));
  return reply;
}

function rereadOwnStatus(app: AppRuntime, token: string): void {
  // The next poll makes up for a failure.
  readOwnStatus(app, token).catch(() => {});
}

function publishOwnCallActivity(app: AppRuntime): void {
  const { tracker, expiry } = app.resource(ownCalls);
  const now = performance.now();
  const ownCallActivity = tracker.current(OWNER, now);
  app.slice(ownStatus).set({ ownCallActivity });
  if (ownCallActivity) expiry.start((tracker.deadline(OWNER) ?? now) - now, () => publishOwnCallActivity(app));
  else expiry.cancel();
}
