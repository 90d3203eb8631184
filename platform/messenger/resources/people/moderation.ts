/*
 * Takes in reports about users and messages and lets moderators act on them. A report is stored
 * with a copy of what it is about, then moves between statuses by the actions that `decide`
 * carries out. All routes share one map of reports, kept by the messenger under the name "reports"
 * and first filled with a sample. Suspending a user can also be done directly, and both ways go
 * through `setSuspended`.
 */
import { randomUUID } from "node:crypto";
import type { ModerationReport, ReportReason, ReportStatus } from "../../../../client/records/moderation.ts";
import { endSession, sessionsOf } from "../../accounts/sessions.ts";
import { displayName, userById } from "../../accounts/users.ts";
import { deleteMessage } from "../../chats/changes.ts";
import { visibleMessage } from "../../chats/history.ts";
import { findSeat, requireRight } from "../../chats/membership.ts";
import { Refusal } from "../../http/replies.ts";
import type { RequestBody } from "../../http/requestBody.ts";
import type { Messenger } from "../../messenger.ts";
import type { Organisation, StoredMessage, User } from "../../organisation.ts";
import { CHATS, PEOPLE } from "../../sample/facts.ts";
import { timeText } from "../../timeText.ts";

/**
 * The id comes from the client and marks a repeated request. It is unique for one reporter at
 * best, so it is always compared together with the reporter.
 */
interface StoredReport extends ModerationReport {
  client_request_id: string;
}

type Target = Pick<ModerationReport, "target_user_id" | "target_message_id" | "target_is_ai" | "evidence">;

const MAX_DETAILS_LENGTH = 2000;
const REASONS: readonly ReportReason[] = [
  "harassment",
  "hate",
  "sexual_content",
  "child_safety",
  "violence_or_threats",
  "spam_or_fraud",
  "illegal_content",
  "privacy_or_personal_data",
  "unsafe_ai_output",
  "other",
];

/** Anyone reports; moderators read the queue and decide. */
export function moderation(messenger: Messenger): void {
  const { organisation } = messenger;
  const reports = messenger.keep("reports", () => sampleReports(organisation));

  // Suspending also ends the sessions the user has open. Lifting the suspension just resets the
  // flag, so the user has to sign in again.
  function setSuspended(moderator: User, userId: string, suspended: boolean): void {
    const user = userById(organisation, userId);
    if (user === moderator) throw new Refusal(409, "cannot_moderate_self", "Нельзя изменить доступ самому себе.");
    user.suspended = suspended;
    if (suspended) for (const session of sessionsOf(messenger, user.id)) endSession(messenger, session);
  }

  /** Carries an action out, and tells how the report stands after it. */
  function decide(moderator: User, report: StoredReport, action: string): ReportStatus {
    // A claim works on an open report alone. On any other it falls through to the refusal at the
    // end, so a second moderator who claims the same report gets a 409.
    if (action === "claim" && report.status === "open") return "in_review";
    // Dismissing is possible from every status and leaves the message and the user as they are.
    if (action === "dismiss") return "dismissed";
    // A report about a user has no message id, and then both lookups are expected to find nothing,
    // which rules out `remove_message` below.
    const message = organisation.messages.get(report.target_message_id ?? "");
    const conversation = organisation.conversations.get(message?.conversationId ?? "");
    if (action === "remove_message" && message && conversation) {
      // A message that is already deleted needs no second deletion, but the report still counts as
      // resolved.
      if (!message.deleted) deleteMessage(messenger, conversation, message);
    } else if (action === "suspend_user" && report.target_user_id && !report.target_is_ai) {
      // An AI account cannot be suspended through a report: the action then ends in the refusal
      // below.
      setSuspended(moderator, report.target_user_id, true);
    } else if (action !== "resolve") {
      // Unknown actions end here, and so do known ones that do not fit the report's target.
      throw new Refusal(409, "invalid_moderation_action", "Это действие недоступно для жалобы.");
    }
    return "resolved";
  }

  messenger.route("POST /v1/reports", ({ user, body }) => {
    // An unknown reason yields undefined and is refused together with the other malformed input.
    // Details may be empty, and the limit applies after trimming: 2000 characters pass, 2001 do
    // not.
    const reason = REASONS.find((known) => known === body.text("reason"));
    const details = body.text("details").trim();
    const client_request_id = body.text("client_request_id");
    if (!reason || !client_request_id || details.length > MAX_DETAILS_LENGTH) throw invalidReport();
    // A client that sends the same request again gets its first report back with the current
    // status. The target is looked up just for a new report, so a repeat succeeds even if the
    // message can no longer be seen.
    const report = reports
      .values()
      .find((one) => one.reporter_user_id === user.id && one.client_request_id === client_request_id) ?? {
      id: randomUUID(),
      status: "open",
      reason,
      details,
      reporter_user_id: user.id,
      client_request_id,
      created_at: timeText(Date.now()),
      ...targetOf(organisation, user, body),
    };
    reports.set(report.id, report);
    return { id: report.id, status: report.status };
  });

  messenger.route("GET /v1/moderation/me", ({ user }) => ({ is_operator: user.isModerator }));

  messenger.route("GET /v1/moderation/reports", ({ user, query }) => {
    requireRight(user.isModerator);
    // A filter that is absent or empty does not narrow the list. The rest must all match, compared
    // as text, so `target_is_ai=true` matches the boolean true.
    const filters = (["status", "reason", "target_is_ai"] as const).filter((name) => query.get(name));
    return {
      reports: [...reports.values()].filter((report) =>
        filters.every((name) => String(report[name]) === query.get(name)),
      ),
    };
  });

  messenger.route("PATCH /v1/moderation/reports/:report", ({ user, param, body }) => {
    requireRight(user.isModerator);
    const report = reports.get(param("report"));
    if (!report) throw new Refusal(404, "report_not_found", "Жалоба не найдена.");
    // `decide` throws before the assignment, so a refused action leaves the status as it was.
    report.status = decide(user, report, body.text("action"));
    return report;
  });

  messenger.route("PUT /v1/moderation/users/:user/status", ({ user, param, body }) => {
    requireRight(user.isModerator);
    const status = body.text("status");
    if (status !== "active" && status !== "suspended") throw new Refusal(400, "invalid_status", "Такого статуса нет.");
    setSuspended(user, param("user"), status === "suspended");
  });
}

/** The evidence is a copy: editing or deleting the message afterwards does not change it. */
function targetOf(organisation: Organisation, reporter: User, body: RequestBody): Target {
  // The two kinds of target differ in who may name them: any user can be reported by id, but a
  // message just by someone with a seat in its conversation.
  const id = body.text("target_id");
  if (body.text("target_type") === "user") {
    const user = userById(organisation, id);
    return { target_user_id: id, target_is_ai: user.isVirtual, evidence: { display_name: displayName(user) } };
  }
  if (body.text("target_type") !== "message") throw invalidReport();
  // An unknown message and one in a foreign conversation get the same answer, so the reply does
  // not reveal that the message exists.
  const seat = findSeat(organisation, organisation.messages.get(id)?.conversationId ?? "", reporter.id);
  if (!seat) throw new Refusal(404, "message_not_found", "Сообщение не найдено.");
  return messageTarget(organisation, visibleMessage(organisation, seat, id));
}

/**
 * The sender becomes the target user as well, so a report about a message can also lead to a
 * suspension. Attachments are kept by name, without their content.
 */
function messageTarget(organisation: Organisation, message: StoredMessage): Target {
  const sender = userById(organisation, message.senderId);
  return {
    target_user_id: sender.id,
    target_message_id: message.id,
    target_is_ai: sender.isVirtual,
    evidence: {
      sender: displayName(sender),
      conversation: organisation.conversations.get(message.conversationId)?.title || undefined,
      sent_at: timeText(message.createdAt),
      body: message.body,
      attachments: message.attachments.map(({ name }) => name),
    },
  };
}

/** The queue begins with an assistant's answer that somebody doubts. */
function sampleReports(organisation: Organisation): Map<string, StoredReport> {
  const messages = organisation.conversations.get(CHATS.launch.id)?.messages ?? [];
  // The latest message of this sender is taken. Without one, the queue starts empty.
  const answer = messages.findLast(({ senderId }) => senderId === PEOPLE.vera.id);
  if (!answer) return new Map();
  const report: StoredReport = {
    id: randomUUID(),
    status: "open",
    reason: "unsafe_ai_output",
    details: "В отчёте отделения другие цифры, а правление уже в три",
    reporter_user_id: PEOPLE.aliya.id,
    client_request_id: "sample",
    created_at: timeText(answer.createdAt + 5 * 60_000),
    ...messageTarget(organisation, answer),
  };
  return new Map([[report.id, report]]);
}

function invalidReport(): Refusal {
  return new Refusal(400, "invalid_report", "Не удалось разобрать жалобу.");
}
