/*
 * Holds the shape of event runs as they are stored and turns them into the records that clients
 * get. runOfChat finds or makes the run of a chat; the routes, the import and the mailing then
 * change that object in place, so they see each other's work. Records are computed afresh from it
 * at each call, counts included.
 */
import { randomUUID } from "node:crypto";
import type { EventRecipient, EventRun } from "../../../../client/records/eventRun.ts";
import type { Workflow } from "./workflow.ts";

/**
 * A user with this controllerKey is an organiser; both the opening of a run and the reading of
 * answers test for it.
 */
export const ORGANISER_KEY = "event_organizer";

export interface StoredRecipient {
  id: string;
  firstName: string;
  lastName: string;
  phone: string;
  /** Absent while nobody with that number is known. */
  userId?: string;
  /**
   * Goes from unresolved to imported once a user is found, then to invited when the mailing asks.
   * The answer leads to registered, waitlisted or declined, and later answers may move it between
   * these.
   */
  state: "unresolved" | "imported" | "invited" | "registered" | "declined" | "waitlisted";
  resolutionNote?: string;
  attended: boolean;
  attendanceCode?: string;
  /**
   * Absent until the guest is asked, empty while the answer is awaited, then with its text.
   */
  feedback?: { text?: string };
}

export interface StoredRun {
  id: string;
  conversationId: string;
  organiserId: string;
  status: "draft" | "running" | "cancelled";
  paused: boolean;
  notes: string;
  /** Of the notes as they are now. */
  compiled?: Workflow;
  /** What was approved at the start. Later edits of the notes leave it alone. */
  approved?: Workflow;
  /**
   * The order counts: invitations go out along it, and a freed seat goes to the first who waits.
   */
  recipients: StoredRecipient[];
}

/** By id. A chat has at most one. */
export type StoredRuns = Map<string, StoredRun>;

/**
 * Title and date are blank, so these notes compile with two errors and cannot start a run as they
 * stand.
 */
const FIRST_NOTES = "Название: \nДата: \nМесто: \nМест: 20\nОтзывы: да";

export function runOfChat(runs: StoredRuns, conversationId: string, organiserId: string): StoredRun {
  const run = runs.values().find((held) => held.conversationId === conversationId) ?? {
    id: randomUUID(),
    conversationId,
    organiserId,
    status: "draft",
    paused: false,
    notes: FIRST_NOTES,
    recipients: [],
  };
  // Setting a held run again changes nothing, its place in the map included.
  runs.set(run.id, run);
  return run;
}

export function runRecord({ id, status, paused, notes, recipients }: StoredRun): EventRun {
  const count = (counts: (recipient: StoredRecipient) => unknown) => recipients.filter(counts).length;
  const inState = (wanted: StoredRecipient["state"]) => count(({ state }) => state === wanted);
  const listed = { recipients_total: recipients.length, recipients_imported: recipients.length };
  const progress = {
    recipients_invited: count(({ state }) => state !== "unresolved" && state !== "imported"),
    recipients_registered: inState("registered"),
    recipients_declined: inState("declined"),
    recipients_waitlisted: inState("waitlisted"),
    attended: count(({ attended }) => attended),
    feedback_requested: count(({ feedback }) => feedback),
    feedback_received: count(({ feedback }) => feedback?.text),
  };
  // Spreading false adds no fields: an empty draft has empty stats, and a draft with guests has
  // the two list counts alone.
  const stats = { ...(recipients.length > 0 && listed), ...(status !== "draft" && progress) };
  return { id, status, paused, current_notes: notes, stats };
}

export function recipientRecord(recipient: StoredRecipient): EventRecipient {
  return {
    id: recipient.id,
    first_name: recipient.firstName,
    last_name: recipient.lastName,
    phone_masked: `***${recipient.phone.slice(-4)}`,
    provider_user_id: recipient.userId,
    channel: "velmo",
    state: recipient.state,
    resolution_status: recipient.userId ? "resolved" : "unresolved",
    resolution_error: recipient.resolutionNote,
    attended: recipient.attended,
    attendance_code: recipient.attendanceCode,
  };
}
