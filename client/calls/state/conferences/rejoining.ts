import { isRecord } from "../../../../shared/untrusted.ts";
import { readTokenClaims } from "../../../../shared/tokenClaims.ts";
import { getApiBaseUrl } from "../../../core/requests/apiBaseUrl.ts";
import type { Conference } from "../../../records/conference.ts";
import { defineResource, type AppRuntime, type Effect } from "../../../runtime/runtime.ts";
import { currentLogin, currentUserId } from "../../../session/login.ts";
import { getDeviceId } from "../../../session/record/deviceId.ts";
import { currentSessionKey } from "../../../session/sessionState.ts";
import { isAdmitted } from "../../../session/terms/termsState.ts";
import { activeSessionId, activeCallSession, callView, setActiveSession } from "../callView.ts";
import { leaveQuietly } from "../unheardLeaves.ts";
import { isInRoom } from "./conferenceIntake.ts";
import { conferenceJoins } from "./conferenceJoins.ts";
import { activeConferenceOf, conferences, findConference } from "../conferenceState.ts";
import { conferenceView } from "../conferenceView.ts";
import { showConferenceRoom } from "./entrySteps.ts";
import { reloadMarker, storeReloadMarker } from "./reloadMarker.ts";
import { pageInFront } from "./waiting.ts";

/** What a page leaves behind for the one that a reload makes of it: the conference that it is in, or has open. */
interface Marker {
  readonly owner: string;
  readonly conference: string;
  readonly session: string;
  readonly savedAt: number;
  readonly media: { readonly microphoneMuted: boolean; readonly videoEnabled: boolean };
  /** In it only to show the screen. */
  readonly presentationOnly: boolean;
  readonly page?: {
    /** Nothing else lets a guest see it. */
    readonly linkToken: string;
    /** The user has asked to come in. */
    readonly isAwaited: boolean;
    /** They no longer wait for the start. */
    readonly isPaused: boolean;
  };
}

const MARKER_LASTS_MS = 900_000;
/** Whoever has looked at an empty page for longer no longer expects to be heard. */
const WINDOW_MS = 30_000;
const SILENT = { microphoneMuted: true, videoEnabled: false };

const memory = defineResource("conferenceReload", "device", () => ({
  saved: null as Marker | null,
  /** Its media is being torn down, and says nothing any more of what the user had chosen. */
  isPageLeaving: false,
  /** The last page's conference has been asked for. */
  isReopening: false,
}));

/** Back to where the last page was, as soon as the server shows that this device may go there. */
const comeBack: Effect = {
  id: "conferences.comeBack",
  inputs: (app) => [
    app.slice(conferences).get().list,
    activeSessionId(app),
    pageInFront(app)?.id,
    currentSessionKey(app),
    isAdmitted(app),
  ],
  run(app) {
    const arrival = app.resource(reloadMarker);
    if (arrival.due === null) return;
    const leftMs = arrival.readAt + WINDOW_MS - performance.now();
    const marker = leftMs > 0 && !activeSessionId(app) ? readMarker(arrival.due) : null;
    const finish = () => {
      arrival.due = null;
      saveMarker(app);
    };
    if (!marker || returnTo(app, marker)) return finish();
    const waiting = setTimeout(finish, leftMs);
    return () => clearTimeout(waiting);
  },
};

/** Keeps the marker up to date. */
const remember: Effect = {
  id: "conferences.rememberForReload",
  inputs: (app) => {
    const { joined, isInOtherTab, microphoneMuted, microphonePending, ...controls } = controlsOf(app);
    const { id, active_session_id } = activeConferenceOf(app) ?? pageInFront(app) ?? {};
    const isSeen = controls.cameraEnabled && !controls.cameraPending;
    return [id, active_session_id, joined, isInOtherTab, microphoneMuted || microphonePending, isSeen];
  },
  run: saveMarker,
};

const followPage: Effect = {
  id: "conferences.followPage",
  inputs: () => [],
  run(app) {
    const held = app.resource(memory);
    const listening = new AbortController();
    const options = { signal: listening.signal, capture: true };
    const leave = () => {
      // What was pressed a moment ago counts.
      saveMarker(app);
      held.isPageLeaving = true;
    };
    const wake = (event: Event) => {
      held.isPageLeaving = false;
      if ("persisted" in event && event.persisted) stayOut(app);
    };
    for (const name of ["pagehide", "freeze"]) window.addEventListener(name, leave, options);
    for (const name of ["pageshow", "resume"]) window.addEventListener(name, wake, options);
    return () => listening.abort();
  },
};

export const conferenceRejoining: readonly Effect[] = [comeBack, remember, followPage];

/** Tells whether the marker has served, or never will. */
function returnTo(app: AppRuntime, marker: Marker): boolean {
  const login = currentLogin(app);
  if (!login) return false;
  if (marker.owner !== ownerOf(app)) return true;
  if (marker.page) return reopenPage(app, marker, marker.page);
  const conference = findConference(app, marker.conference);
  if (!conference || !isStillOpen(conference, marker.session)) return conference !== undefined;
  if (!isRejoinable(conference)) return false;

  app.resource(memory).saved = marker;
  app.resource(conferenceJoins).intents.begin(conference);
  app.slice(conferenceView).set({ presentationOnlySessionId: marker.presentationOnly ? marker.session : "" });
  showConferenceRoom(app, conference, login);
  const key = JSON.stringify([marker.owner, marker.conference, marker.session]);
  app.slice(conferenceView).set({ resumeMedia: { key, ...marker.media } });
  return true;
}

function reopenPage(app: AppRuntime, marker: Marker, { linkToken, isAwaited, isPaused }: NonNullable<Marker["page"]>) {
  const held = app.resource(memory);
  const { conference: id, session } = marker;
  if (held.isReopening || !isAdmitted(app)) return pageInFront(app)?.id === id;
  held.isReopening = true;
  if (isAwaited) app.resource(conferenceJoins).intents.begin({ id, active_session_id: session });
  if (isPaused) app.slice(conferenceView).set({ conferenceWait: { conferenceId: id, phase: "paused", error: "" } });
  void app.do.conferences.openConferenceById(id, linkToken);
  return false;
}

function saveMarker(app: AppRuntime): void {
  // The page that comes next may be the one that gets back.
  if (app.resource(reloadMarker).due !== null) return;
  const held = app.resource(memory);
  held.saved = markerOf(app, held);
  storeReloadMarker(held.saved && JSON.stringify(held.saved));
}

function markerOf(app: AppRuntime, { saved, isPageLeaving }: { saved: Marker | null; isPageLeaving: boolean }) {
  const active = activeConferenceOf(app);
  const conference = active ?? pageInFront(app);
  const owner = ownerOf(app);
  // The tab that has the meeting now would lose it to this one.
  if (!conference || !owner || (active && controlsOf(app).isInOtherTab)) return null;
  const { id, active_session_id: session = "", join_link_token: linkToken = "" } = conference;
  const { presentationOnlySessionId, conferenceWait } = app.slice(conferenceView).get();
  const marker = { owner, conference: id, session, savedAt: Date.now(), media: SILENT, presentationOnly: false };
  if (!active) {
    const isAwaited = app.resource(conferenceJoins).intents.capture(conference)();
    return { ...marker, page: { linkToken, isAwaited, isPaused: conferenceWait?.phase === "paused" } };
  }
  const { joined, microphoneMuted, microphonePending, cameraEnabled, cameraPending } = controlsOf(app);
  const shown = {
    microphoneMuted: microphoneMuted || microphonePending,
    videoEnabled: cameraEnabled && !cameraPending,
  };
  const isKnown = saved?.conference === id && saved.session === session;
  const media = joined && !isPageLeaving ? shown : isKnown ? saved.media : SILENT;
  return { ...marker, media, presentationOnly: presentationOnlySessionId === session };
}

/** The browser had put the whole page aside and gives it back: its call would go on by itself, microphone included. */
function stayOut(app: AppRuntime): void {
  const session = activeCallSession(app);
  const login = currentLogin(app);
  if (!session || !login) return;
  app.resource(conferenceJoins).intents.cancel({ id: session.sessionId });
  setActiveSession(app, null);
  leaveQuietly(app, login, session);
  app.do.status.setNotice("Вы вышли из звонка, когда ушли с этой страницы");
}

function controlsOf(app: AppRuntime) {
  return app.slice(callView).get().callControls;
}

function isStillOpen(conference: Conference, sessionId: string): boolean {
  const { active_session_id, status, management_only, current_user_join_state: state, endpoints = [] } = conference;
  const hasLeft = endpoints.some((one) => one.is_current_device && one.state === "left");
  const isLetIn = state === undefined || state === "approved";
  return active_session_id === sessionId && status === "ongoing" && !management_only && isLetIn && !hasLeft;
}

function isRejoinable(conference: Conference): boolean {
  const isHere = conference.endpoints?.some((one) => one.is_current_device && one.state === "joined");
  return isInRoom(conference) && isHere === true;
}

/** One login on one device. Empty when that cannot be told. */
function ownerOf(app: AppRuntime): string {
  const { session_id: sessionId } = readTokenClaims(currentLogin(app)?.accessToken ?? "");
  return sessionId ? JSON.stringify([getApiBaseUrl(), currentUserId(app), getDeviceId(), sessionId]) : "";
}

function readMarker(text: string): Marker | null {
  try {
    const stored: unknown = JSON.parse(text);
    if (!isRecord(stored)) return null;
    const { owner, conference, session, savedAt, media, presentationOnly, page } = stored;
    const age = Date.now() - Number(savedAt);
    if (!(age >= 0 && age < MARKER_LASTS_MS)) return null;
    const saved = isRecord(media) ? media : {};
    return {
      owner: String(owner),
      conference: String(conference),
      session: String(session),
      savedAt: Number(savedAt),
      media: { microphoneMuted: saved.microphoneMuted !== false, videoEnabled: saved.videoEnabled === true },
      presentationOnly: presentationOnly === true,
      page: isRecord(page)
        ? {
            linkToken: String(page.linkToken),
            isAwaited: page.isAwaited === true,
            isPaused: page.isPaused === true,
          }
        : undefined,
    };
  } catch {
    return null;
  }
}
