/*
 * Serves the HTTP routes of event runs: opening one from a chat, editing and compiling its notes,
 * filling and correcting the guest list, starting, pausing, cancelling, exporting and deleting.
 * Handlers reach the run through callerRun, which also checks the caller's right, except for the
 * opening route, which starts from the chat. A run has to be compiled without errors and have its
 * guests resolved before it starts, and a change of the notes undoes the compiling. Where a
 * request may have made work for the mailing, the handler calls setGoing, which does nothing for a
 * run not under way.
 */
import { randomBytes } from "node:crypto";
import { encode } from "uqr";
import { userById } from "../../accounts/users.ts";
import { callerSeat, canManage, findSeat, isGroup, requireRight, type Seat } from "../../chats/membership.ts";
import { Refusal, Reply } from "../../http/replies.ts";
import type { SignedRequest } from "../../http/router.ts";
import type { Messenger } from "../../messenger.ts";
import { startMailing } from "./mailing.ts";
import { importRecipients } from "./recipientImport.ts";
import { sampleRuns } from "./sampleEvent.ts";
import { ORGANISER_KEY, recipientRecord, runOfChat, runRecord, type StoredRun } from "./storedRuns.ts";
import { tableOf } from "./tableOf.ts";
import { compileNotes, editNotes, workflowRecord } from "./workflow.ts";

/**
 * The refusal in setNotes spells this number out, so the two change together.
 */
const LONGEST_NOTES = 20_000;
const QR_MODULE_PX = 8;

/** A run belongs to a chat with an organiser. In a group it is for those who manage the group. */
export function eventRuns(messenger: Messenger): void {
  const { organisation } = messenger;
  const runs = messenger.keep("eventRuns", () => sampleRuns(organisation));
  // Shares the map with the mailing, which at once takes up the runs in it that are already under
  // way.
  const setGoing = startMailing(messenger, runs);

  // Someone without a seat in the run's chat gets the same 404 as for an unknown id, so the answer
  // does not show that the run exists. A member who lacks the right is refused with 403.
  function callerRun({ user, param }: SignedRequest, id = param("run")): StoredRun {
    const run = runs.get(id);
    const seat = run && findSeat(organisation, run.conversationId, user.id);
    if (!run || !seat) throw new Refusal(404, "event_run_not_found", "Мероприятие не найдено.");
    requireOrganiserRight(seat);
    return run;
  }

  /** For the paths that end in "<id>:<verb>". */
  function runAndVerb(request: SignedRequest) {
    // "42:start" gives the id "42" and the verb "start". Without a colon the verb is undefined,
    // which no branch accepts.
    const [id, verb] = request.param("run").split(":");
    return { run: callerRun(request, id), verb };
  }

  function callerRecipient(request: SignedRequest) {
    const run = callerRun(request);
    const recipient = run.recipients.find(({ id }) => id === request.param("recipient"));
    if (!recipient) throw new Refusal(404, "recipient_not_found", "Такого участника уже нет в списке.");
    return { run, recipient };
  }

  messenger.route("POST /v1/event-runs/from-conversation/:id", (request) => {
    const seat = callerSeat(organisation, request);
    const organiser = seat.conversation.members.get(request.body.text("virtual_user_id"))?.user;
    if (organiser?.controllerKey !== ORGANISER_KEY) {
      throw new Refusal(404, "organizer_not_found", "В этом чате нет организатора.");
    }
    requireOrganiserRight(seat);
    // Opening twice gives the same run, as a chat's run is looked up before one is made.
    return runRecord(runOfChat(runs, seat.conversation.id, organiser.id));
  });

  messenger.route("PATCH /v1/event-runs/:run/notes", (request) => {
    const run = callerRun(request);
    setNotes(run, request.body.text("notes"));
    return runRecord(run);
  });

  messenger.route("POST /v1/event-runs/:run/workflow:patch-notes", (request) => {
    const run = callerRun(request);
    const instructions = request.body.text("instructions").trim();
    if (!instructions) throw new Refusal(400, "empty_instructions", "Напишите, что изменить.");
    setNotes(run, editNotes(run.notes, instructions));
    return { event_run: runRecord(run), notes: run.notes };
  });

  messenger.route("POST /v1/event-runs/:run/workflow:compile", (request) => {
    const run = callerRun(request);
    // A workflow with errors is kept too, and its graph can be read; start is what turns it down.
    run.compiled = compileNotes(run.notes);
    return workflowRecord(run.compiled);
  });

  messenger.route("GET /v1/event-runs/:run/workflow/graph", (request) => {
    const { compiled } = callerRun(request);
    return compiled ? workflowRecord(compiled).graph : { nodes: [] };
  });

  messenger.route("GET /v1/event-runs/:run/recipients", (request) => ({
    recipients: callerRun(request).recipients.map(recipientRecord),
  }));

  messenger.route("POST /v1/event-runs/:run/recipients:upload", (request) => {
    const run = callerRun(request);
    const [file] = request.body.files("file");
    if (!file) throw new Refusal(400, "file_required", "Выберите файл со списком.");
    const result = importRecipients(organisation, run, tableOf(file));
    // Guests may be added to a run under way, and this gets them invited.
    setGoing(run);
    return result;
  });

  messenger.route("PATCH /v1/event-runs/:run/recipients/:recipient", (request) => {
    const { run, recipient } = callerRecipient(request);
    const { body } = request;
    if (body.has("provider_user_id")) {
      // Resolving happens once. The recipient then counts as imported, the state the mailing looks
      // for when it picks whom to invite.
      requireState(recipient.state === "unresolved", "Этот участник уже распознан.");
      recipient.userId = userById(organisation, body.text("provider_user_id")).id;
      recipient.state = "imported";
      recipient.resolutionNote = body.text("resolution_error") || undefined;
    }
    if (body.has("attended")) recipient.attended = body.flag("attended");
    // Either change can make work: a resolved guest is due an invitation, one who attended a
    // question about the event.
    setGoing(run);
    return recipientRecord(recipient);
  });

  messenger.route("DELETE /v1/event-runs/:run/recipients/:recipient", (request) => {
    const { run, recipient } = callerRecipient(request);
    requireState(run.status === "draft", "После запуска участников удалять нельзя.");
    run.recipients.splice(run.recipients.indexOf(recipient), 1);
  });

  messenger.route("GET /v1/event-runs/:run/recipients/:recipient/qr.png", async (request) => {
    const { recipient } = callerRecipient(request);
    // The code is made at the first request, eight hex digits from four random bytes, and kept, so
    // later pictures show the same one.
    recipient.attendanceCode ??= randomBytes(4).toString("hex").toUpperCase();
    messenger.changed();
    return new Reply(200, { "Content-Type": "image/png" }, await qrPicture(recipient.attendanceCode));
  });

  messenger.route("POST /v1/event-runs/:run", (request) => {
    const { run, verb } = runAndVerb(request);
    if (verb === "start") {
      // Starting goes first, since setGoing passes over a run that is not running.
      const workflow_snapshot = workflowRecord(start(run)).dsl;
      setGoing(run);
      return { event_run: runRecord(run), workflow_snapshot };
    }
    // The pause is cleared here because start leaves it as it is, and a cancelled run may be
    // started again. The mailing's loop sees the new status after its next wait and ends.
    if (verb === "cancel") Object.assign(run, { status: "cancelled", paused: false });
    else if (verb === "pause" || verb === "resume") {
      requireState(run.status === "running", "Мероприятие не запущено.");
      run.paused = verb === "pause";
      // For a pause this does nothing; on resuming it begins the mailing again if its loop has
      // ended.
      setGoing(run);
    } else throw unknownAction();
    return runRecord(run);
  });

  messenger.route("GET /v1/event-runs/:run", (request) => {
    const { run, verb } = runAndVerb(request);
    if (verb !== "export") throw unknownAction();
    // The approved workflow is absent until the first start, and so is the exported one.
    return {
      event_run: runRecord(run),
      workflow: run.approved && workflowRecord(run.approved).dsl,
      recipients: run.recipients.map((recipient) => ({
        ...recipientRecord(recipient),
        feedback: recipient.feedback?.text,
      })),
    };
  });

  // The mailing checks that a run is still in the map, so deleting one under way also ends its
  // invitations.
  messenger.route("DELETE /v1/event-runs/:run", (request) => void runs.delete(callerRun(request).id));
}

function start(run: StoredRun) {
  const { compiled, recipients } = run;
  // A cancelled run passes this check and can be started anew.
  requireState(run.status !== "running", "Мероприятие уже запущено.");
  requireState(compiled !== undefined, "Заметки изменились. Соберите workflow заново.");
  requireState(compiled.errors.length === 0, "Исправьте ошибки workflow.");
  requireState(recipients.length > 0, "Загрузите участников.");
  requireState(
    recipients.every(({ userId }) => userId),
    "Разберите нераспознанных участников.",
  );
  // Both fields now hold one object. Editing the notes drops the reference in compiled and leaves
  // the object untouched, so approved keeps what was started.
  Object.assign(run, { status: "running", approved: compiled });
  return compiled;
}

function setNotes(run: StoredRun, notes: string): void {
  if (notes.length > LONGEST_NOTES) throw new Refusal(400, "notes_too_long", "Сократите заметки до 20 000 символов.");
  // Saving the same text again keeps the compiled workflow.
  if (notes !== run.notes) run.compiled = undefined;
  run.notes = notes;
}

function requireOrganiserRight(seat: Seat): void {
  requireRight(!isGroup(seat.conversation) || canManage(seat));
}

/**
 * The assertion lets TypeScript narrow after the call: start can read compiled.errors without a
 * further check.
 */
function requireState(holds: boolean, message: string): asserts holds {
  if (!holds) throw new Refusal(409, "event_run_conflict", message);
}

function unknownAction(): Refusal {
  return new Refusal(404, "not_found", "Такого действия нет.");
}

async function qrPicture(text: string): Promise<Uint8Array> {
  // Loaded when a picture is first drawn rather than together with this module.
  const { createCanvas } = await import("@napi-rs/canvas");
  const { data, size } = encode(text, { border: 3 });
  const canvas = createCanvas(size * QR_MODULE_PX, size * QR_MODULE_PX);
  const context = canvas.getContext("2d");
  // After scaling, one unit is one module; 27 modules a side would make a picture of 216 pixels.
  context.scale(QR_MODULE_PX, QR_MODULE_PX);
  for (const [y, row] of data.entries()) {
    for (const [x, isDark] of row.entries()) {
      // Light modules are painted too, as a new canvas is transparent.
      context.fillStyle = isDark ? "black" : "white";
      context.fillRect(x, y, 1, 1);
    }
  }
  return canvas.encode("png");
}
