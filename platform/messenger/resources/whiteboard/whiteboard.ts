import { randomUUID } from "node:crypto";
import { drawnBy, EMPTY_DRAWING } from "../../../../client/calls/drawing/drawingReducer.ts";
import { isDrawingId, readMark } from "../../../../client/calls/drawing/markRules.ts";
import type { WhiteboardSnapshot } from "../../../../client/records/conferenceSession.ts";
import { isRecord } from "../../../../shared/untrusted.ts";
import { findSeat } from "../../chats/membership.ts";
import { postMessage } from "../../chats/posting.ts";
import { Refusal } from "../../http/replies.ts";
import type { PublicRequest, SignedRequest } from "../../http/router.ts";
import { TaggedReply } from "../../http/TaggedReply.ts";
import type { Messenger } from "../../messenger.ts";
import type { User } from "../../organisation.ts";
import { storeAttachment } from "../attachments/storedAttachment.ts";
import { joinedEndpoints, roomOf } from "../calls/storedCall.ts";
import { canManageConference, joinStateOf } from "../conferences/conferenceRights.ts";
import {
  chatOf,
  type ConferenceSession,
  findSession,
  isConnected,
  runningSessions,
  type StoredConference,
} from "../conferences/storedConference.ts";
import { paintSheet } from "./paintSheet.ts";
import { newSheet, type StoredSheet, storedSheets } from "./storedSheet.ts";

interface Meeting {
  conference: StoredConference;
  session: ConferenceSession;
}

const MAX_MARKS = 1000;
const MAX_REMEMBERED_OPERATIONS = 1000;

/** The drawing sheet of a meeting. When the meeting ends, its picture goes into the chat. */
export function whiteboard(messenger: Messenger): void {
  const sheets = storedSheets(messenger);

  function meetingFor({ user, param }: SignedRequest): Meeting {
    const meeting = findSession(messenger, param("id"));
    if (meeting && joinStateOf(messenger, meeting.conference, user) === "approved") return meeting;
    throw new Refusal(404, "conference_session_not_found", "Встреча не найдена.");
  }

  /** Only those who are in the meeting change its sheet. */
  function runningMeetingFor(request: SignedRequest): Meeting {
    const meeting = meetingFor(request);
    if (meeting.session.endedAt !== undefined)
      throw new Refusal(409, "conference_session_mismatch", "Встреча уже завершена.");
    if (isConnected(meeting.session, request.user)) return meeting;
    throw new Refusal(403, "whiteboard_forbidden", "Рисовать могут те, кто сейчас на встрече.");
  }

  function manages({ conference, session }: Meeting, user: User): boolean {
    const isFirst = session.startedBy === user || sheets.get(session.id)?.creator === user;
    return isFirst || canManageConference(messenger, conference, user);
  }

  function snapshot(meeting: Meeting, user: User): WhiteboardSnapshot {
    const { session } = meeting;
    const sheet = sheets.get(session.id);
    const isHere = session.endedAt === undefined && isConnected(session, user);
    const mayDraw = (who: User) => sheet !== undefined && (sheet.allowOthers || manages(meeting, who));
    const present = new Set(joinedEndpoints(session).map((endpoint) => endpoint.user));
    return {
      supported: true,
      sheet: sheetRecord(session, sheet),
      can_create: isHere && !sheet,
      can_draw: isHere && mayDraw(user),
      can_manage: isHere && manages(meeting, user),
      drawing_user_ids: [...present].filter(mayDraw).map(({ id }) => id),
    };
  }

  function change(session: ConferenceSession, sheet: StoredSheet, fields: Partial<StoredSheet>): void {
    Object.assign(sheet, fields, { revision: sheet.revision + 1 });
    announce(session);
  }

  function announce(session: ConferenceSession): void {
    const event = { type: "conference.whiteboard.updated", payload: { session_id: session.id } };
    for (const id of new Set(joinedEndpoints(session).map(({ user }) => user.id)))
      messenger.realtime.publish(id, event);
  }

  function draw(meeting: Meeting, user: User, sheet: StoredSheet, action: unknown): void {
    const { session } = meeting;
    const isManager = manages(meeting, user);
    const forbidden = () => new Refusal(403, "whiteboard_forbidden", "Рисовать пока не разрешено.");
    if (!isRecord(action)) throw new Refusal(422, "invalid_action", "Такого действия нет.");
    if (!isManager && (!sheet.allowOthers || action.type === "permission" || action.type === "clear-all"))
      throw forbidden();
    if (action.type === "permission") return change(session, sheet, { allowOthers: action.enabled === true });
    if (action.type === "clear-all") return change(session, sheet, { drawing: EMPTY_DRAWING });
    if (action.type === "add" && !readMark(action.mark, user.id))
      throw new Refusal(422, "invalid_mark", "Эту пометку нельзя сохранить.");
    const drawing = drawnBy(user.id, action, sheet.drawing, MAX_MARKS);
    if (drawing === "refused") throw new Refusal(409, "whiteboard_full", "На листе больше нет места.");
    if (drawing) change(session, sheet, { drawing });
  }

  /** From whoever made the sheet, or who began the meeting if that person has left the chat. */
  function file({ conference, session }: Meeting): void {
    const sheet = sheets.get(session.id);
    if (!sheet || sheet.filed) return;
    sheet.filed = true;
    const chatId = chatOf(messenger, conference)?.id ?? "";
    const { marks } = sheet.drawing;
    const seat =
      findSeat(messenger.organisation, chatId, sheet.creator.id) ??
      findSeat(messenger.organisation, chatId, session.startedBy.id);
    if (!seat || marks.length === 0) return messenger.changed();
    const picture = storeAttachment(messenger.files, {
      name: "Лист для рисования.png",
      type: "image/png",
      bytes: paintSheet(marks),
    });
    postMessage(messenger, seat, { body: "Лист для рисования со встречи", attachments: [picture] });
  }

  messenger.route("GET /v1/conference-sessions/:id/whiteboard", (request) =>
    snapshot(meetingFor(request), request.user),
  );

  messenger.route("POST /v1/conference-sessions/:id/whiteboard", (request) => {
    const meeting = runningMeetingFor(request);
    const { session } = meeting;
    // Two who ask at once, and one who asks twice, get the same sheet.
    if (!sheets.has(session.id)) {
      sheets.set(session.id, newSheet(randomUUID(), request.user));
      announce(session);
    }
    return snapshot(meeting, request.user);
  });

  messenger.route("POST /v1/conference-sessions/:id/whiteboard/actions", (request) => {
    const meeting = runningMeetingFor(request);
    const { user, body } = request;
    const sheet = sheets.get(meeting.session.id);
    if (!sheet) throw new Refusal(404, "whiteboard_not_found", "Листа для рисования нет.");
    const operation = body.text("operation_id");
    if (!isDrawingId(operation)) throw new Refusal(400, "invalid_request", "У действия нет номера.");
    const key = `${user.id} ${operation}`;
    if (!sheet.operations.has(key)) {
      draw(meeting, user, sheet, body.fields.action);
      sheet.operations.add(key);
      const [earliest = ""] = sheet.operations;
      if (sheet.operations.size > MAX_REMEMBERED_OPERATIONS) sheet.operations.delete(earliest);
    }
    return snapshot(meeting, user);
  });

  /** A recorder has no account, only the token of the room that it records. */
  messenger.publicRoute("GET /v1/conference-recording/whiteboard", ({ accessToken }: PublicRequest) => {
    const room = messenger.media.roomOf(accessToken);
    const session = room && runningSessions(messenger).find((running) => roomOf(running) === room);
    if (!session) throw new Refusal(401, "unauthorized", "Этот ключ не открывает ни одной встречи.");
    return new TaggedReply({ sheet: sheetRecord(session, sheets.get(session.id)) });
  });

  messenger.happenings.on("conferenceEnded", (conference, session) => file({ conference, session }));
  // The server may have stopped before it came to that.
  for (const id of sheets.keys()) {
    const meeting = findSession(messenger, id);
    if (meeting?.session.endedAt !== undefined) file(meeting);
  }
}

function sheetRecord({ endedAt }: ConferenceSession, sheet: StoredSheet | undefined): WhiteboardSnapshot["sheet"] {
  if (!sheet) return null;
  const { id, revision, drawing, allowOthers } = sheet;
  const status = endedAt === undefined ? "active" : "closed";
  return { id, status, revision, marks: drawing.marks.map((mark) => ({ ...mark })), allow_others: allowOthers };
}
