/*
 * Takes a session's recording from `recording` to `processing` and on to its result, announcing
 * each change. The work after a stop is left to listeners of `recordingStopped`; a retry of the
 * transcription emits the same event. The recording lives on its session, one at a time.
 */
import { randomUUID } from "node:crypto";
import { Refusal } from "../../http/replies.ts";
import type { Messenger } from "../../messenger.ts";
import { announceConference } from "./conferenceNews.ts";
import type { ConferenceSession, StoredConference, StoredRecording } from "./storedConference.ts";

export function startRecording(messenger: Messenger, conference: StoredConference, session: ConferenceSession): void {
  // A repeated start changes nothing. After a stop, a new start replaces the earlier recording,
  // whose id `retryTranscription` then no longer finds.
  if (session.recording?.status === "recording") return;
  session.recording = { id: randomUUID(), status: "recording", startedAt: Date.now() };
  announceConference(messenger, conference, "conference_recording_started");
}

/** What comes of the recording is told later, with `settleRecording`. */
export function stopRecording(messenger: Messenger, conference: StoredConference, session: ConferenceSession): void {
  const { recording } = session;
  if (recording?.status !== "recording") return;
  // The status changes before the event goes out, so listeners find `processing`, and a second
  // stop returns above without another event.
  Object.assign(recording, { status: "processing", stoppedAt: Date.now() });
  announceConference(messenger, conference, "conference_recording_processing");
  messenger.happenings.emit("recordingStopped", conference, session);
}

export function retryTranscription(messenger: Messenger, conference: StoredConference, recordingId: string): void {
  const session = conference.sessions.find(({ recording }) => recording?.id === recordingId);
  if (!session?.recording || session.recording.outcome?.transcript_status !== "failed") {
    throw new Refusal(409, "transcription_retry_unavailable", "Повторить расшифровку сейчас нельзя.");
  }
  // `queued` replaces `failed`, so a second retry is refused until the transcript fails again.
  settleRecording(messenger, conference, session.recording, "processing", { transcript_status: "queued" });
  messenger.happenings.emit("recordingStopped", conference, session);
}

/** `outcome` holds further fields of the client's record, such as `transcript_status`. */
export function settleRecording(
  messenger: Messenger,
  conference: StoredConference,
  recording: StoredRecording,
  status: "processing" | "posted" | "failed",
  outcome: Record<string, unknown> = {},
): void {
  // Outcomes are merged: setting `transcript_status` keeps the fields stored earlier.
  Object.assign(recording, { status, outcome: { ...recording.outcome, ...outcome } });
  announceConference(messenger, conference, `conference_recording_${status}`);
}
