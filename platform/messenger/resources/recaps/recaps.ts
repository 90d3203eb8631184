/*
 * Follows a recorded meeting from the end of its recording to a readable recap. When a recording
 * stops, publish posts the video, then the transcript file, and lastly has summarise settle the
 * summary, with a pause before each step. The recaps are held by attachment id, which is how the
 * two routes find them, and a failed summary can be asked for again. At start, work that was still
 * marked as processing is taken up again.
 */
import { setTimeout as sleep } from "node:timers/promises";
import { findSeat } from "../../chats/membership.ts";
import { postMessage } from "../../chats/posting.ts";
import { Refusal } from "../../http/replies.ts";
import type { SignedRequest } from "../../http/router.ts";
import { TaggedReply } from "../../http/TaggedReply.ts";
import type { Messenger } from "../../messenger.ts";
import { visibleAttachment } from "../attachments/storedAttachment.ts";
import { settleRecording } from "../conferences/recording.ts";
import {
  chatOf,
  type ConferenceSession,
  storedConferences,
  type StoredConference,
} from "../conferences/storedConference.ts";
import { meetingVideo, recapFile } from "./recapFiles.ts";
import { addSampleRecap } from "./sampleRecap.ts";
import { recapRecord, storedRecaps, type StoredRecap } from "./storedRecap.ts";

const STEP_MS = 2500;
/** The first summary of a shorter recording fails, so that one can see it tried again. */
const SHORT_MS = 10_000;

/**
 * What a recorded meeting came to. Nothing is recorded or transcribed here: the chat gets the same prepared recording
 * and recap each time, step by step as from a real service.
 */
export function recaps(messenger: Messenger): void {
  const { organisation, settings, closing } = messenger;
  const held = storedRecaps(messenger);

  /** Tells whether the server still runs. */
  async function pause(): Promise<boolean> {
    // With ref off, a pending step does not keep the process alive. Callers must stop on false, so
    // that nothing is posted or changed while the server closes.
    await sleep(STEP_MS * settings.answerPace, undefined, { ref: false });
    return !closing.aborted;
  }

  async function publish(conference: StoredConference, session: ConferenceSession): Promise<void> {
    const { recording } = session;
    if (!recording || !(await pause())) return;
    const settle = (status: "processing" | "posted" | "failed", outcome = {}) =>
      settleRecording(messenger, conference, recording, status, outcome);
    const chat = chatOf(messenger, conference);
    // The messages are posted in the name of whoever started the session, so that person needs a
    // seat in the chat.
    const seat = findSeat(organisation, chat?.id ?? "", session.startedBy.id);
    // A meeting without a chat keeps its recording to itself.
    if (!seat) return settle("posted");

    const video = meetingVideo();
    const announcement = postMessage(messenger, seat, { body: "Запись конференции", attachments: [video] });
    // Still processing, because the transcript is yet to come, but the announcement is already
    // linked to the recording.
    settle("processing", { chat_message_id: announcement.id, transcript_status: "processing" });
    if (!(await pause())) return;

    const file = recapFile(session.title);
    const recap: StoredRecap = {
      title: session.title,
      heldAt: session.startedAt,
      mediaId: video.id,
      summary: "processing",
      revision: 1,
    };
    // Stored before the message is posted, so that whoever opens the file at once finds its recap.
    held.set(file.id, recap);
    const transcript = postMessage(messenger, seat, { body: "Транскрибация конференции", attachments: [file] });
    settle("posted", { transcript_status: "completed", transcript_message_id: transcript.id });
    const length = (recording.stoppedAt ?? 0) - recording.startedAt;
    // A recording of 4 seconds fails at first, one of exactly 10 seconds completes.
    await summarise(recap, length < SHORT_MS ? "failed" : "completed");
  }

  // The outcome is completed unless the caller says otherwise, which is why a retry succeeds even
  // for a short recording.
  async function summarise(recap: StoredRecap, outcome: StoredRecap["summary"] = "completed"): Promise<void> {
    if (!(await pause())) return;
    recap.summary = outcome;
    recap.revision += 1;
    messenger.changed();
  }

  function askedRecap({ user, param }: SignedRequest) {
    // Visibility is settled first, so whether an attachment has a recap is told only to those who
    // can see it.
    const { id } = visibleAttachment(organisation, user.id, param("attachment")).attachment;
    const recap = held.get(id);
    if (!recap) throw new Refusal(404, "recap_not_found", "У этого файла нет итогов встречи.");
    return { id, recap };
  }

  messenger.route("GET /v1/attachments/:attachment/recap", (request) => {
    const { id, recap } = askedRecap(request);
    return new TaggedReply(recapRecord(organisation, id, recap));
  });

  messenger.route("POST /v1/attachments/:attachment/recap/retry", (request) => {
    const { recap } = askedRecap(request);
    if (recap.summary !== "failed") {
      throw new Refusal(409, "recap_retry_unavailable", "Эту сводку нельзя запустить снова.");
    }
    // Set before the reply, so a second retry during the pause is refused with 409. The reply does
    // not wait for the summary; clients read its status from the recap.
    recap.summary = "processing";
    void summarise(recap);
    return {};
  });

  messenger.happenings.on("recordingStopped", (conference, session) => void publish(conference, session));
  // What a restart has cut off begins again.
  for (const conference of storedConferences(messenger).values()) {
    for (const session of conference.sessions) {
      if (session.recording?.status === "processing") void publish(conference, session);
    }
  }
  for (const recap of held.values()) if (recap.summary === "processing") void summarise(recap);
  // Only when no recap is held, or each start would add the sample again.
  if (held.size === 0) addSampleRecap(messenger);
}
