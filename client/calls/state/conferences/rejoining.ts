import { getApiBaseUrl } from "../../../core/requests/apiBaseUrl.ts";
import { readTokenClaims } from "../../../../shared/tokenClaims.ts";
import type { Conference } from "../../../records/conference.ts";
import { defineResource, type AppRuntime, type Effect } from "../../../runtime/runtime.ts";
import { currentLogin, currentUserId } from "../../../session/login.ts";
import { getDeviceId } from "../../../session/record/deviceId.ts";
import { currentSessionKey } from "../../../session/sessionState.ts";
import { isRecord } from "../../../../shared/untrusted.ts";
import { activeSessionId, callView } from "../callView.ts";
import { isInRoom } from "./conferenceIntake.ts";
import { conferenceJoins } from "./conferenceJoins.ts";
import { activeConferenceOf, conferences, findConference } from "./conferenceState.ts";
import { conferenceView } from "./conferenceView.ts";
import { showConferenceRoom } from "./joining.ts";

/** What this page was in, for the page that a reload makes of it. */
export interface ConferenceReloadMarker {
  owner: string;
  conference: string;
  session: string;
  savedAt: number;
  media: { microphoneMuted: boolean; videoEnabled: boolean };
  /** In it only to show the screen. */
  presentationOnly: boolean;
}

export const CONFERENCE_RELOAD_KEY = "velmo.conference.reload.v1";
const MARKER_LASTS_MS = 900_000;
const WINDOW_MS = 30_000;
const SILENT = { microphoneMuted: true, videoEnabled: false };

const reload = defineResource("conferenceReload", "device", () => ({
  candidate: readMarker(),
  /** Whoever has looked at an empty page for longer no longer expects to be heard. */
  expiresAt: performance.now() + WINDOW_MS,
  saved: null as ConferenceReloadMarker | null,
  /** Its media is being torn down, and says nothing any more of what the user had chosen. */
  isPageLeaving: false,
}));

/** Keeps the marker for as long as this device is in the conference. */
const remember: Effect = {
  id: "conferences.rememberForReload",
  inputs: (app) => {
    const { joined, microphoneMuted, microphonePending, cameraEnabled, cameraPending } = controlsOf(app);
    const { id, active_session_id } = activeConferenceOf(app) ?? {};
    return [id, active_session_id, joined, microphoneMuted || microphonePending, cameraEnabled && !cameraPending];
  },
  run(app) {
    const held = app.resource(reload);
    const conference = activeConferenceOf(app);
    const owner = ownerOf(app);
    if (!conference || !owner) {
      if (held.saved) writeMarker((held.saved = null));
      return;
    }
    const session = conference.active_session_id ?? "";
    const { joined, microphoneMuted, microphonePending, cameraEnabled, cameraPending } = controlsOf(app);
    const isKnown = held.saved?.conference === conference.id && held.saved.session === session;
    const shown = {
      microphoneMuted: microphoneMuted || microphonePending,
      videoEnabled: cameraEnabled && !cameraPending,
    };
    const media = joined && !held.isPageLeaving ? shown : isKnown && held.saved ? held.saved.media : SILENT;
    const presentationOnly = app.slice(conferenceView).get().presentationOnlySessionId === session;
    held.saved = { owner, conference: conference.id, session, savedAt: Date.now(), media, presentationOnly };
    writeMarker(held.saved);
  },
};

const followPage: Effect = {
  id: "conferences.followPage",
  inputs: () => [],
  run(app) {
    const held = app.resource(reload);
    const listening = new AbortController();
    const options = { signal: listening.signal, capture: true };
    const leave = () => {
      held.isPageLeaving = true;
      if (held.saved) writeMarker({ ...held.saved, savedAt: Date.now() });
    };
    const comeBack = () => (held.isPageLeaving = false);
    for (const name of ["pagehide", "freeze"]) window.addEventListener(name, leave, options);
    for (const name of ["pageshow", "resume"]) window.addEventListener(name, comeBack, options);
    return () => listening.abort();
  },
};

/** Back into the conference, as soon as the list shows that this device is still in it. */
const rejoin: Effect = {
  id: "conferences.rejoin",
  inputs: (app) => [app.slice(conferences).get().list, activeSessionId(app), currentSessionKey(app)],
  run(app) {
    const held = app.resource(reload);
    const { candidate } = held;
    const login = currentLogin(app);
    if (!candidate || !login) return;
    const conference = findConference(app, candidate.conference);
    const isOff = activeSessionId(app) !== "" || candidate.owner !== ownerOf(app) || performance.now() > held.expiresAt;
    if (isOff || (conference && !isStillOpen(conference, candidate.session))) {
      held.candidate = null;
      return;
    }
    if (!conference || !isRejoinable(conference)) return;
    held.candidate = null;
    held.saved = candidate;
    app.resource(conferenceJoins).intents.begin(conference);
    app.slice(conferenceView).set({ presentationOnlySessionId: candidate.presentationOnly ? candidate.session : "" });
    showConferenceRoom(app, conference, login);
    const { microphoneMuted, videoEnabled } = candidate.media;
    const key = JSON.stringify([candidate.owner, candidate.conference, candidate.session]);
    app.slice(conferenceView).set({ resumeMedia: { key, microphoneMuted, videoEnabled } });
  },
};

export const conferenceRejoining: readonly Effect[] = [rejoin, remember, followPage];

function controlsOf(app: AppRuntime) {
  return app.slice(callView).get().callControls;
}

function isStillOpen(conference: Conference, sessionId: string): boolean {
  const { active_session_id, status, management_only, current_user_join_state: state, endpoints = [] } = conference;
  const hasLeft = endpoints.some((one) => one.is_current_device && one.state === "left");
  const isAdmitted = state === undefined || state === "approved";
  return active_session_id === sessionId && status === "ongoing" && !management_only && isAdmitted && !hasLeft;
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

function readMarker(): ConferenceReloadMarker | null {
  try {
    const [arrival] = performance.getEntriesByType("navigation") as PerformanceNavigationTiming[];
    const stored: unknown = JSON.parse(sessionStorage.getItem(CONFERENCE_RELOAD_KEY) ?? "");
    if (arrival?.type !== "reload" || !isRecord(stored)) return null;
    const { owner, conference, session, savedAt, media, presentationOnly } = stored;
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
    };
  } catch {
    return null;
  }
}

function writeMarker(marker: ConferenceReloadMarker | null): void {
  try {
    if (marker) sessionStorage.setItem(CONFERENCE_RELOAD_KEY, JSON.stringify(marker));
    else sessionStorage.removeItem(CONFERENCE_RELOAD_KEY);
  } catch {
    // Without it a reload ends in the chat, as anywhere else.
  }
}
