/*
 * Keeps one whiteboard session per meeting for however many views show it. Holding a sheet counts
 * a view, syncs at once and starts the polling and pointer expiry that run only while somebody
 * looks. The last release pauses that work and starts a timer that disposes of the session unless
 * a new hold cancels it first.
 */
import type { Room } from "livekit-client";
import { apiConferenceWhiteboard } from "../../../core/endpoints/conferenceSessions.ts";
import { startPeriodicTask } from "../../../core/scheduling/periodicTask.ts";
import { type AppRuntime, defineResource } from "../../../runtime/runtime.ts";
import { currentLogin, currentUserId } from "../../../session/login.ts";
import { recordCallDiagnosticEvent } from "../../engine/diagnostics/diagnosticsRooms.ts";
import { every } from "../../engine/room/Reaction.ts";
import { isRoomConnected } from "../../engine/room/roomState.ts";
import { sendToRoom } from "../screen/annotationMessages.ts";
import { subscribeWhiteboardUpdates } from "./sheetNews.ts";
import { WhiteboardSheetSession } from "./WhiteboardSheetSession.ts";

interface HeldSheet {
  /** A reconnection may replace it. */
  room: Room | null;
  session: WhiteboardSheetSession;
  views: number;
  /** Ends what runs only while somebody looks. */
  running: AbortController | null;
  releaseTimer?: ReturnType<typeof setTimeout>;
}

export const WHITEBOARD_PREVIEW_TOPIC = "velmo.whiteboard-preview.v1";

const RELEASE_MS = 300_000;
const EXPIRY_MS = 400;
const POLL_MS = 30_000;
const LONGEST_POLL_MS = 120_000;
const POLL_JITTER_MS = 15_000;

/** By the id of the meeting. They go with the account. */
const heldSheets = defineResource("drawingSheets", "account", () => new Map<string, HeldSheet>());

/** All views of one sheet share its session, which waits a while for the next when the last of them has gone. */
export function holdSheet(app: AppRuntime, sessionId: string, room: Room | null) {
  const sheets = app.resource(heldSheets);
  const sheet = sheets.get(sessionId) ?? createSheet(app, sessionId);
  sheets.set(sessionId, sheet);
  // A view that comes back within the five minutes keeps the session; a timer left running would
  // dispose of it under that view.
  clearTimeout(sheet.releaseTimer);
  sheet.room = room;
  sheet.views++;
  resume(sheet);
  // The periodic polling waits one interval before its first run, so a new view asks for the
  // current state here.
  void sheet.session.sync();
  return {
    session: sheet.session,
    // To be called once for each hold, since every call takes one view off the shared count.
    release() {
      if (--sheet.views > 0) return;
      pause(sheet);
      sheet.releaseTimer = setTimeout(() => {
        sheet.session.dispose();
        sheets.delete(sessionId);
      }, RELEASE_MS);
    },
  };
}

function createSheet(app: AppRuntime, sessionId: string): HeldSheet {
  const { account } = app;
  /** With the token of the moment, and never with that of the next user. */
  function server() {
    // Compared at every request, so a session still at work after the account has changed gets an
    // error and not the new user's token.
    const login = app.account === account ? currentLogin(app) : null;
    if (!login) throw new Error("Nobody is signed in who may draw here.");
    return apiConferenceWhiteboard(login.accessToken, sessionId);
  }
  const session = new WhiteboardSheetSession(sessionId, currentUserId(app), {
    read: async (signal) => server().read(signal),
    create: async (operationId) => server().create(operationId),
    apply: async (pending) => server().apply(pending),
    diagnostic: (stage) => recordCallDiagnosticEvent(sheet.room, stage),
    ephemeral(message) {
      if (sheet.room && isRoomConnected(sheet.room))
        sendToRoom(sheet.room, WHITEBOARD_PREVIEW_TOPIC, message, { mayBeLost: true }).catch(() => {});
    },
  });
  // The callbacks above read this constant, so the session must not call them while it is being
  // constructed.
  const sheet: HeldSheet = { room: null, session, views: 0, running: null };
  session.subscribe(() => session.closed && pause(sheet));
  return sheet;
}

function resume(sheet: HeldSheet): void {
  const { session } = sheet;
  // Further views find the work already running, and a closed session is not started again.
  if (sheet.running || session.closed) return;
  session.resume();
  const running = new AbortController();
  sheet.running = running;

  let failures = 0;
  // Waits 30 to 45 seconds normally, 60 to 75 after one failure, and 120 to 135 after two or more
  // in a row.
  const interval = () =>
    Math.min(LONGEST_POLL_MS, POLL_MS * 2 ** Math.min(failures, 2)) + Math.random() * POLL_JITTER_MS;
  async function poll() {
    await session.sync();
    failures = session.saveStatus === "error" ? failures + 1 : 0;
  }
  const polling = startPeriodicTask(poll, interval, { immediate: false });
  // News without an id takes this session's own id as the default and so passes the check.
  const unsubscribe = subscribeWhiteboardUpdates((sessionId = session.sessionId) => {
    if (sessionId === session.sessionId) void session.sync(true);
  });
  every(EXPIRY_MS, running.signal, () => session.expirePointer());
  running.signal.addEventListener("abort", () => {
    polling.stop();
    unsubscribe();
  });
}

/**
 * Aborting ends the polling, the subscription and the pointer expiry together. Clearing the field
 * lets a later resume start them anew.
 */
function pause(sheet: HeldSheet): void {
  sheet.running?.abort();
  sheet.running = null;
  sheet.session.pause();
}
