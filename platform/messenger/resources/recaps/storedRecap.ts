/*
 * Keeps the state of each recap and builds the record that clients read. A stored recap holds only
 * its title, time, recording and summary status; the turns come from the shipped transcript and
 * the notes from preparedMeeting.ts. Turn ids tie these two together, so the anchors in the
 * transcript and the seconds in the topics must agree.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import type { MeetingRecap, RecapItem, RecapTurn } from "../../../../client/records/recap.ts";
import { photoAddress } from "../../accounts/photos.ts";
import type { Messenger } from "../../messenger.ts";
import type { Organisation } from "../../organisation.ts";
import { PEOPLE } from "../../sample/facts.ts";
import { timeText } from "../../timeText.ts";
import { MEETING_OVERVIEW, MEETING_TOPICS } from "./preparedMeeting.ts";

/** The recap behind a Markdown attachment. What was said is the same in all of them. */
export interface StoredRecap {
  readonly title: string;
  readonly heldAt: number;
  /** Of the recording. */
  readonly mediaId: string;
  summary: "processing" | "completed" | "failed";
  /** Rises with every change of the summary. */
  revision: number;
}

/**
 * Read once when the module loads, so a missing transcript fails at start rather than at the first
 * request.
 */
const TURNS = readTurns();

/** By the id of the Markdown attachment. */
export function storedRecaps(messenger: Messenger): Map<string, StoredRecap> {
  return messenger.keep("recaps", () => new Map<string, StoredRecap>());
}

export function recapRecord(organisation: Organisation, attachmentId: string, recap: StoredRecap): MeetingRecap {
  // Until the summary is completed the notes stay empty, while the turns and participants are
  // there from the beginning.
  const isReady = recap.summary === "completed";
  // Each speaker once, in the order of their first turn.
  const speakers = [...new Set(TURNS.map(({ speaker }) => speaker))];
  return {
    version: 1,
    revision: `${attachmentId}-${recap.revision}`,
    title: recap.title,
    date: timeText(recap.heldAt) ?? "",
    media_url: `/v1/attachments/${recap.mediaId}`,
    timing: "verified",
    turns: TURNS,
    participants: speakers,
    participant_profiles: speakers.map((name) => {
      // Speakers are matched by their exact name. One who matches nobody still appears, but
      // without a user id or picture.
      const colleague = Object.values(PEOPLE).find((person) => person.name === name);
      const user = organisation.users.get(colleague?.id ?? "");
      return { name, user_id: user?.id, avatar_url: user && photoAddress("users", user) };
    }),
    recap: {
      overview: isReady ? MEETING_OVERVIEW : "",
      topics: isReady ? topics() : [],
    },
    notices: [],
    summary_status: recap.summary,
    summary_retry_available: recap.summary === "failed",
  };
}

function topics(): MeetingRecap["recap"]["topics"] {
  return MEETING_TOPICS.map(({ title, ranges, items }, position) => ({
    id: `topic-${position + 1}`,
    title,
    ranges: ranges.map(([first, last]) => ({ first: turnId(first), last: turnId(last) })),
    items: items.map(({ from, owner, ...item }, place): RecapItem => ({
      ...item,
      id: `item-${position + 1}-${place + 1}`,
      owner: owner && PEOPLE[owner].name,
      turn_ids: from.map(turnId),
    })),
  }));
}

/**
 * Second 56 gives "conf-turn-000056". The six digits must match the anchors of the transcript.
 */
function turnId(seconds: number): string {
  return `conf-turn-${String(seconds).padStart(6, "0")}`;
}

function readTurns(): RecapTurn[] {
  const text = readFileSync(join(import.meta.dirname, "samples/recap.md"), "utf8");
  // Expects an anchor, a blank line, the speaker in bold, another blank line and the words. The
  // dot stops at a line break, so what is said must stand on one line.
  const turns = text.matchAll(/<a id="(conf-turn-(\d+))"><\/a>\n\n\*\*(.+?)\*\*.*\n\n(.+)/g);
  return Array.from(turns, ([, id = "", seconds, speaker = "", said = ""]) => {
    // The digits of the anchor are also the start time: "000056" becomes 56.
    return { id, speaker, text: said, start_seconds: Number(seconds) };
  });
}
