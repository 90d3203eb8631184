/*
 * Serves a chat's shared notes: reads answer at once with the latest text, while writes are only
 * accepted here and carried out later. A write route checks the request against the memo as it
 * stands, turns it into a change that needs nothing more from the request, stores it among the
 * memo's operations and wakes the queue. The queue checks the change again when its turn comes, so
 * an accepted write can still fail. Clients follow the outcome by listing their operations, and
 * may retry one that failed.
 */
import { randomUUID } from "node:crypto";
import type { ConversationMemo, MemoOperation } from "../../../../client/records/memo.ts";
import { displayName, userById } from "../../accounts/users.ts";
import { visibleMessage } from "../../chats/history.ts";
import { callerSeat, canManage, canSend, requireRight, type Seat } from "../../chats/membership.ts";
import { Refusal } from "../../http/replies.ts";
import type { RequestBody } from "../../http/requestBody.ts";
import type { SignedRequest } from "../../http/router.ts";
import type { Messenger } from "../../messenger.ts";
import { timeText } from "../../timeText.ts";
import { createMemoQueue, isHopeless, MEMO_CONFLICT, seesMemo, TASK_GONE } from "./memoQueue.ts";
import { gistOf, taskAt } from "./memoText.ts";
import { memoOf, memoText, storedMemos, type MemoChange, type StoredMemo } from "./storedMemos.ts";

const MEMO = "/v1/conversations/:id/memo";
const MAX_MEMO_LENGTH = 200_000;
const MAX_TITLE_LENGTH = 120;
/** Well beyond a client's wait for the outcome: it takes an operation that is not listed for one that is done. */
const HOPELESS_KEPT_MS = 10 * 60_000;
/**
 * These titles match headings of the empty memo, so the lines join a section that is already
 * there.
 */
const AI_SECTIONS: Record<string, string> = { fact: "Факты", decision: "Принятые решения", plan: "План" };

export function memo(messenger: Messenger): void {
  const { organisation } = messenger;
  const runQueue = createMemoQueue(messenger);
  // Takes up operations that were still waiting or under way when the messenger last stopped.
  for (const id of storedMemos(messenger).keys()) {
    const conversation = organisation.conversations.get(id);
    if (conversation) runQueue(conversation);
  }

  // Each route enters here, so whoever may not see the memo can neither read nor change it.
  function open(request: SignedRequest): { seat: Seat; stored: StoredMemo } {
    const seat = callerSeat(organisation, request);
    requireRight(seesMemo(messenger, seat));
    return { seat, stored: memoOf(messenger, seat.conversation) };
  }

  // A repeated request is answered before the right to send and the change are checked. A client
  // that resends after a lost reply thus gets its operation back, even if the memo has moved on
  // and the same check would now refuse it.
  function queueRoute(pattern: string, changeOf: (body: RequestBody, stored: StoredMemo, seat: Seat) => MemoChange) {
    messenger.route(pattern, (request): MemoOperation => {
      const { seat, stored } = open(request);
      // The user id keeps equal request ids of two people apart. Without a client id the key is
      // random, so such a request is never taken for a repeat.
      const key = `${request.user.id} ${request.body.text("client_request_id") || randomUUID()}`;
      const repeated = stored.operations.get(key);
      if (repeated) return repeated.record;
      requireRight(canSend(seat));
      const change = changeOf(request.body, stored, seat);
      // The map keeps the order of insertion, so its last entry has the highest number: 7 is
      // followed by 8, and an empty map starts at 1.
      const sequence = ([...stored.operations.values()].at(-1)?.record.sequence ?? 0) + 1;
      const record = {
        id: randomUUID(),
        conversation_id: seat.conversation.id,
        sequence,
        kind: change.kind,
        status: "queued",
      } as const;
      // The queue gets its own copy, because an idle queue sets the stored record to "processing"
      // before runQueue returns. The reply still says "queued".
      stored.operations.set(key, { record: { ...record }, userId: request.user.id, change, attempts: 0 });
      runQueue(seat.conversation);
      return record;
    });
  }

  /** One line for each message, which ends in a link back to it. */
  function quotedLines(body: RequestBody, seat: Seat, lineOf: (text: string) => string): string[] {
    const messages = body.texts("message_ids").map((id) => visibleMessage(organisation, seat, id));
    const lines = messages
      .sort((a, b) => a.createdAt - b.createdAt)
      .flatMap(({ id, senderId, body: text }) => {
        // A selection takes the place of the text of each message listed, not just of one.
        const said = body.text("selected_text") || text;
        const link = `velmo://conversation/${seat.conversation.id}?message=${id}`;
        return said.trim() ? `${lineOf(said)} — [${displayName(userById(organisation, senderId))}](${link})` : [];
      });
    if (lines.length === 0) throw new Refusal(400, "memo_source_empty", "В выбранных сообщениях нет текста.");
    return lines;
  }

  messenger.route(`GET ${MEMO}`, (request): ConversationMemo => {
    const { seat, stored } = open(request);
    // The revision is the index of the latest text, so a memo with a single text is at 0. Clients
    // send it back as base_revision.
    return {
      conversation_id: seat.conversation.id,
      markdown: memoText(stored),
      revision: stored.texts.length - 1,
      access_scope: seat.conversation.memoForSpaceOnly ? "only_space_users" : "all_members",
      updated_at: stored.updatedAt ? timeText(stored.updatedAt) : undefined,
    };
  });

  messenger.route(`GET ${MEMO}/operations`, (request) => {
    const { stored } = open(request);
    for (const [key, operation] of stored.operations) {
      // An operation that has not failed counts as old here, but isHopeless then keeps it. A
      // hopeless one goes after more than ten minutes.
      const isOld = Date.now() - (operation.failedAt ?? 0) > HOPELESS_KEPT_MS;
      if (isOld && isHopeless(operation, stored)) stored.operations.delete(key);
    }
    const own = stored.operations.values().filter(({ userId }) => userId === request.user.id);
    return {
      operations: own
        .map(({ record }) => record)
        .filter(({ status }) => status !== "succeeded")
        .toArray(),
    };
  });

  messenger.route(`POST ${MEMO}/operations/:operation/retry`, (request): MemoOperation => {
    const { seat, stored } = open(request);
    // With no match the operation is undefined and fails the owner check below, so an unknown id
    // and another person's operation get the same answer.
    const [key = "", operation] =
      stored.operations.entries().find(([, { record }]) => record.id === request.param("operation")) ?? [];
    if (operation?.userId !== request.user.id) throw new Refusal(404, "operation_not_found", "Обновление не найдено.");
    if (isHopeless(operation, stored)) {
      stored.operations.delete(key);
      messenger.changed();
      throw new Refusal(409, "memo_conflict", "Заметки с тех пор изменились. Внесите это изменение заново.");
    }
    // Only a failed operation is queued again; in any other state it is returned as it is. It
    // keeps its place in the map, ahead of those added later.
    if (operation.record.status === "failed") operation.record.status = "queued";
    runQueue(seat.conversation);
    return operation.record;
  });

  queueRoute(`PUT ${MEMO}`, (body, stored) => {
    const markdown = body.text("markdown");
    if (markdown.length > MAX_MEMO_LENGTH)
      throw new Refusal(400, "memo_too_long", "Заметки слишком длинные. Сократите их.");
    const base = memoText(stored);
    // Compares texts, not numbers. An access change adds the same text as a new revision, so a
    // save based on revision 3 still passes at revision 4 if both read the same. An unknown
    // revision gives undefined and is refused.
    if (stored.texts[body.number("base_revision")] !== base) throw new Refusal(409, "memo_conflict", MEMO_CONFLICT);
    return { kind: "replace", markdown, base };
  });

  queueRoute(`PATCH ${MEMO}/checklist-line`, (body, stored) => {
    const line = body.number("line_index");
    // The task is read from the revision that the client saw, since the line may have moved by
    // now. The queue then looks for it by this text.
    const task = taskAt(stored.texts[body.number("base_revision")] ?? "", line);
    if (task === undefined) throw new Refusal(409, "memo_conflict", TASK_GONE);
    return { kind: "checklist", line, task, checked: body.flag("checked") };
  });

  queueRoute(`PATCH ${MEMO}/access`, (body, _stored, seat) => {
    requireRight(canManage(seat) && Boolean(seat.conversation.spaceId));
    return { kind: "access", spaceOnly: body.text("access_scope") === "only_space_users" };
  });

  // Further lines of a message are indented by two spaces, so they stay in its list item: "a",
  // newline, "b" becomes "- a", newline, "  b".
  queueRoute(`POST ${MEMO}/append`, (body, _stored, seat) => ({
    kind: "append",
    section: sectionTitleOf(body),
    lines: quotedLines(body, seat, (text) => `- ${text.trim().replaceAll("\n", "\n  ")}`),
  }));

  queueRoute(`POST ${MEMO}/enrich`, (body, _stored, seat) => {
    const target = body.text("target");
    // Object.hasOwn keeps a target such as "constructor" from finding an inherited property. Any
    // target that is not listed needs a section title.
    return {
      kind: "enrich",
      section: (Object.hasOwn(AI_SECTIONS, target) && AI_SECTIONS[target]) || sectionTitleOf(body),
      lines: quotedLines(body, seat, (text) => `${target === "plan" ? "- [ ]" : "-"} ${gistOf(text)}`),
    };
  });
}

/**
 * Runs of white space become one space, because a line break would cut the heading in two.
 */
function sectionTitleOf(body: RequestBody): string {
  const title = body.text("section_title").replace(/\s+/g, " ").trim();
  if (title && title.length <= MAX_TITLE_LENGTH) return title;
  throw new Refusal(400, "invalid_section", `Название раздела должно быть не длиннее ${MAX_TITLE_LENGTH} символов.`);
}
