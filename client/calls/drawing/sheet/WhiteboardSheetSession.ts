/*
 * Keeps one user's view of a meeting's drawing sheet in step with the server and sends that user's
 * actions there. An action waits in a queue whose head is sent alone and leaves only when the
 * server has answered, so order survives a lost connection. Snapshots from reads, creation and
 * sent actions all pass one gate that refuses older revisions before the state changes. Errors
 * pass another, which decides by status whether the queue and the rights survive. A first `sync`
 * has to succeed before anything can be drawn, while pointers and previews go round the queue and
 * may be lost.
 */
import { ApiRequestError, hasErrorCode, hasErrorStatus } from "../../../core/requests/ApiRequestError.ts";
import { newClientRequestId } from "../../../core/requests/clientRequestId.ts";
import type { WhiteboardSnapshot } from "../../../records/conferenceSession.ts";
import { isRecord } from "../../../../shared/untrusted.ts";
import type { DrawingAction } from "../drawingReducer.ts";
import { DrawingSession } from "../DrawingSession.ts";
import {
  type DrawingMark,
  type DrawingPoint,
  isValidDrawingMark,
  isValidDrawingPoint,
  readMark,
  readMarks,
} from "../markRules.ts";

/**
 * "error" outlasts a successful save of the rest for as long as something drawn is lost.
 */
export type WhiteboardSaveStatus = "saved" | "saving" | "error";

/**
 * The id is made when the action is queued and stays with it, so a second try after a lost answer
 * names the same operation.
 */
export interface WhiteboardPendingAction {
  operation_id: string;
  action: DrawingAction;
}

/** Goes from client to client. The server never sees it. */
export type WhiteboardPreviewMessage =
  | { sheet_id: string; type: "pointer"; point: DrawingPoint }
  | { sheet_id: string; type: "preview"; mark: DrawingMark };

export interface WhiteboardStage {
  event_type: "whiteboard_stage";
  whiteboard_stage: "visible" | "state_received" | "create_started" | "server_completed";
  whiteboard_id?: string;
  whiteboard_operation_id?: string;
}

/**
 * `apply` has to answer with the sheet as it is after the action, since that answer replaces the
 * pending mark on the screen.
 */
export interface WhiteboardTransport {
  read(signal: AbortSignal): Promise<WhiteboardSnapshot>;
  create(operationId: string): Promise<WhiteboardSnapshot>;
  apply(pending: WhiteboardPendingAction): Promise<WhiteboardSnapshot>;
  diagnostic?(stage: WhiteboardStage): void;
  /** Nobody minds when it is lost. */
  ephemeral?(message: WhiteboardPreviewMessage): void;
}

/**
 * Counts the action that is on its way too.
 */
const MAX_PENDING = 100;
const NOTHING: WhiteboardSnapshot = { supported: false, sheet: null };
/**
 * Laid over the last snapshot when access is refused or the sheet ends. The sheet itself stays
 * known.
 */
const NO_RIGHTS = { can_create: false, can_draw: false, can_manage: false };

const NO_ACCESS = "Нет доступа к листу или разрешения рисовать.";
const CLOSED = "Конференция завершена или лист заполнен. Последнее действие не сохранено.";
const NOT_SAVED = "Не удалось сохранить изменения. Проверьте соединение и повторите.";
const QUEUE_FULL = "Очередь сохранения заполнена. Дождитесь соединения. Последняя пометка не сохранена.";
const ENDED = "Конференция завершена. Последнее действие не сохранено.";

/** The drawing sheet of one meeting. The server keeps it, and gets this user's actions one by one in their order. */
export class WhiteboardSheetSession extends DrawingSession {
  readonly sessionId: string;
  readonly self: string;
  readonly #transport: WhiteboardTransport;
  #snapshot = NOTHING;
  #saveStatus: WhiteboardSaveStatus = "saved";
  /**
   * The first is the one being sent. The list is replaced and not changed in place.
   */
  #pending: readonly WhiteboardPendingAction[] = [];
  #pendingMarks: readonly DrawingMark[] = [];
  /** Until `dispose`. */
  #alive = true;
  /** Not while the sheet is paused. */
  #active = true;
  /** The sheet or the meeting has ended, for good. */
  #finished = false;
  /**
   * One sender at a time, which is what keeps the actions in their order.
   */
  #writing = false;
  #creating = false;
  #reading: AbortController | null = null;
  #readAgain = false;
  /** Something that the user drew is lost. It stays said until they draw again. */
  #rejectedEdits = false;
  /**
   * The last sheet reported as seen, so that each is reported once and not on every call.
   */
  #visibleSheet = "";

  constructor(sessionId: string, self: string, transport: WhiteboardTransport) {
    super();
    this.sessionId = sessionId;
    this.self = self;
    this.#transport = transport;
  }

  get snapshot(): WhiteboardSnapshot {
    return this.#snapshot;
  }

  /**
   * The meeting's id stands in until there is a sheet.
   */
  get source(): string {
    return this.#snapshot.sheet?.id ?? this.sessionId;
  }

  get owner(): boolean {
    return this.#snapshot.can_manage === true;
  }

  get closed(): boolean {
    return this.#finished;
  }

  /**
   * A right that the server leaves out counts as refused.
   */
  get canDraw(): boolean {
    const { can_draw, sheet } = this.#snapshot;
    return this.#isRunning && this.state.ready && can_draw === true && sheet?.status === "active";
  }

  get saveStatus(): WhiteboardSaveStatus {
    return this.#saveStatus;
  }

  /** Drawn, and not yet on the server. */
  get pendingMarks(): readonly DrawingMark[] {
    return this.#pendingMarks;
  }

  get #isRunning(): boolean {
    return this.#alive && this.#active && !this.#finished;
  }

  /**
   * Only one read runs at a time. A call during it is dropped, unless forced: then one more read
   * follows, because the running one may have missed the change. However many forced calls come
   * meanwhile, they add a single read.
   */
  async sync(force = false): Promise<void> {
    if (!this.#isRunning) return;
    if (this.#reading) {
      this.#readAgain ||= force;
      return;
    }
    const reading = new AbortController();
    this.#reading = reading;
    try {
      const snapshot = await this.#transport.read(reading.signal);
      // A pause has given this read up. Its result, or its error, must not touch the state.
      if (reading.signal.aborted) return;
      this.#accept(snapshot);
      this.#becomeSaved();
    } catch (error) {
      if (reading.signal.aborted) return;
      this.#fail(error);
    } finally {
      // After a pause and a resume, the field may already hold a newer read, which is not this
      // one's to clear.
      if (this.#reading === reading) this.#reading = null;
    }
    const again = this.#readAgain;
    this.#readAgain = false;
    // Sends what waited for a connection. This happens after a failed read too, if the sheet was
    // ready before and the failure left it so.
    if (this.state.ready) await this.#flush();
    if (again) await this.sync();
  }

  async create(): Promise<void> {
    if (!this.#isRunning || this.#creating || !this.#snapshot.can_create) return;
    this.#creating = true;
    // A new id for each attempt. It ties the two reports of one creation together.
    const operationId = newClientRequestId();
    this.#report("create_started", { whiteboard_operation_id: operationId });
    try {
      const snapshot = await this.#transport.create(operationId);
      const whiteboard_id = snapshot.sheet?.id;
      if (whiteboard_id) this.#report("server_completed", { whiteboard_operation_id: operationId, whiteboard_id });
      this.#accept(snapshot);
      this.#becomeSaved();
    } catch (error) {
      this.#fail(error);
    }
    this.#creating = false;
    this.notify();
  }

  /**
   * Draws nothing by itself: the action appears through `pendingMarks` until the server's answer
   * holds it. Without the right to draw it is ignored silently, as are permission changes and
   * clearing by anyone but a manager.
   */
  command(action: DrawingAction): void {
    if (!this.canDraw) return;
    if ((action.type === "permission" || action.type === "clear-all") && !this.owner) return;
    if (this.#pending.length >= MAX_PENDING) {
      this.#rejectedEdits = true;
      return this.#become("error", QUEUE_FULL);
    }
    // Drawing again takes back the notice about what was lost before.
    this.#rejectedEdits = false;
    this.#queue([...this.#pending, { operation_id: newClientRequestId(), action }]);
    this.#become("saving");
    // If the queue is being sent already, this returns at once, and the running loop comes to the
    // new action in its turn.
    void this.#flush();
  }

  retry(): void {
    if (!this.#isRunning) return;
    // The old error text stays until the new attempt has an outcome.
    if (this.#pending.length > 0) this.#become("saving", this.state.error);
    void this.sync(true);
  }

  /**
   * Shown here at once and told to the others, but neither queued nor saved.
   */
  point(point: DrawingPoint): void {
    if (!this.canDraw || !isValidDrawingPoint(point)) return;
    this.update({ pointer: { author: this.self, point, at: Date.now() } });
    this.#transport.ephemeral?.({ sheet_id: this.source, type: "pointer", point });
  }

  preview(mark: DrawingMark): void {
    if (!this.canDraw || !isValidDrawingMark(mark)) return;
    this.#transport.ephemeral?.({ sheet_id: this.source, type: "preview", mark });
  }

  /**
   * Other clients send this directly, so it is checked against the last snapshot: the sender must
   * be among those who may draw, and the message must name this very sheet.
   */
  receivePreview(userId: string, message: unknown): void {
    const { sheet, drawing_user_ids } = this.#snapshot;
    if (!this.#isRunning || !this.state.ready || sheet?.status !== "active" || !isRecord(message)) return;
    if (!drawing_user_ids?.includes(userId) || message.sheet_id !== sheet.id) return;
    const at = Date.now();
    if (message.type === "pointer" && isValidDrawingPoint(message.point)) {
      // Takes only the two coordinates, leaving behind whatever else the message carried.
      const { x, y } = message.point;
      this.update({ pointer: { author: userId, point: { x, y }, at } });
    } else if (message.type === "preview") {
      const mark = readMark(message.mark, userId);
      // A preview that arrives after its mark was saved would otherwise show the same line twice.
      if (mark && !this.state.marks.some(({ id }) => id === mark.id)) this.update({ preview: { mark, at } });
    }
  }

  /** The user sees the sheet. */
  visible(): void {
    const id = this.#snapshot.sheet?.id ?? "";
    // Returns before the id is noted, so a sheet first seen during a pause can still be reported
    // later.
    if (!id || id === this.#visibleSheet || !this.#alive || !this.#active) return;
    this.#visibleSheet = id;
    this.#report("visible", { whiteboard_id: id });
  }

  /**
   * Stops reading, but not a queue that is being sent: `#flush` goes on until the session is
   * disposed of or finished.
   */
  pause(): void {
    this.#active = false;
    this.#readAgain = false;
    this.#reading?.abort();
    this.#reading = null;
  }

  /**
   * Only allows work again. The caller still has to `sync`. A finished or disposed session stays
   * as it is.
   */
  resume(): void {
    this.#active = this.#alive && !this.#finished;
  }

  dispose(): void {
    this.pause();
    this.#alive = false;
  }

  /**
   * An answer may still come in after `dispose`, and nobody should hear of it.
   */
  protected override notify(): void {
    if (this.#alive) super.notify();
  }

  async #flush(): Promise<void> {
    if (!this.#isRunning || this.#writing) return;
    this.#writing = true;
    if (this.#pending.length > 0) this.#become("saving", this.state.error);
    try {
      // Also once the view has gone: what was drawn just before the call was left belongs on the sheet.
      for (let [next] = this.#pending; next && this.#alive && !this.#finished; [next] = this.#pending) {
        const snapshot = await this.#transport.apply(next);
        // The session ended while the server was answering, so the answer is no longer of use.
        if (!this.#alive || this.#finished) return;
        // A refusal meanwhile may have dropped the queue.
        if (this.#pending[0] === next) this.#queue(this.#pending.slice(1), snapshot);
        // After the queue has moved on. If this snapshot closes the sheet, only the actions behind
        // the saved one count as lost.
        this.#accept(snapshot);
      }
      // Everything left is saved, yet something earlier was refused, so its message stays.
      if (this.#rejectedEdits) this.#become("error", this.state.error);
      else if (this.#pending.length === 0 && this.#saveStatus === "saving") {
        this.#saveStatus = "saved";
        this.update({ error: "", preview: null });
      }
    } catch (error) {
      // The head is still in the queue here. Unless the status drops it, the next command, `retry`
      // or `sync` sends it again.
      this.#fail(error);
    } finally {
      this.#writing = false;
    }
  }

  #accept(snapshot: WhiteboardSnapshot): void {
    if (!this.#alive || this.#finished) return;
    const known = this.#snapshot.sheet;
    const { sheet } = snapshot;
    // A sheet once known does not vanish because one answer lacks it.
    if (known && !sheet && snapshot.supported) return;
    // With revision 5 known, 4 is refused, while another 5 is accepted, since rights can change
    // without a new revision.
    if (known && sheet?.id === known.id && sheet.revision < known.revision) return;
    if (sheet && sheet.id !== known?.id) this.#report("state_received", { whiteboard_id: sheet.id });
    this.#snapshot = snapshot;
    this.#queue(this.#pending, snapshot);
    // Whoever may not draw also loses the pointer and preview on show.
    const silenced = snapshot.can_draw ? {} : { pointer: null, preview: null };
    const revision = sheet?.revision ?? -1;
    this.update({
      ready: true,
      marks: readMarks(sheet?.marks),
      revision,
      allowOthers: sheet?.allow_others === true,
      ...silenced,
    });
    // Last, because finishing has to undo the `ready` that was just set.
    if (sheet && sheet.status !== "active") this.#finish();
  }

  /**
   * Marks stay on show, but rights go and nothing is read or sent again. An error is set only if
   * actions were still waiting, so a meeting that ends with all saved ends quietly.
   */
  #finish(): void {
    this.#finished = true;
    this.pause();
    this.#snapshot = { ...this.#snapshot, ...NO_RIGHTS };
    const isLost = this.#dropQueue();
    if (isLost) this.#saveStatus = "error";
    this.update({ ready: false, pointer: null, preview: null, ...(isLost && { error: ENDED }) });
  }

  /**
   * Statuses that a repeat would not cure drop the whole queue, not just its head. Anything else,
   * such as a lost connection or a 500, keeps it for the next attempt.
   */
  #fail(error: unknown): void {
    if (!this.#alive || this.#finished) return;
    // Empties the queue itself, so the next line finds nothing to drop. The text set at the end
    // replaces the one from `#finish`.
    if (hasErrorStatus(error, 409) && hasErrorCode(error, "conference_session_mismatch")) this.#finish();
    if (hasErrorStatus(error, 400, 403, 404, 409, 410, 413, 422)) this.#dropQueue();
    if (hasErrorStatus(error, 403, 404, 410)) {
      // Not for good: the next read that succeeds brings rights and marks back.
      this.#snapshot = { ...this.#snapshot, ...NO_RIGHTS };
      this.update({ ready: false, marks: [], pointer: null, preview: null });
    }
    this.#become("error", failureText(error));
  }

  #dropQueue(): boolean {
    if (this.#pending.length === 0) return false;
    this.#rejectedEdits = true;
    this.#queue([]);
    return true;
  }

  /**
   * Works out anew which marks are only local. With "a" and "b" pending and "a" on the sheet, just
   * "b" remains, so no mark is shown twice. Callers with a newer snapshot pass it, as the field
   * still holds the old one.
   */
  #queue(pending: readonly WhiteboardPendingAction[], { sheet } = this.#snapshot): void {
    this.#pending = pending;
    const saved = new Set(readMarks(sheet?.marks).map(({ id }) => id));
    const marks = pending.flatMap(({ action }) => (action.type === "add" ? action.mark : []));
    this.#pendingMarks = marks.filter(({ id }) => !saved.has(id));
  }

  /**
   * A read that succeeds does not prove that anything was saved, so it clears an error only when
   * nothing is waiting or lost.
   */
  #becomeSaved(): void {
    if (this.#pending.length === 0 && !this.#rejectedEdits && !this.#finished) this.#become("saved");
  }

  /**
   * Clears the error text unless one is given. Callers that want to keep it pass the current one.
   */
  #become(status: WhiteboardSaveStatus, error = ""): void {
    this.#saveStatus = status;
    this.update({ error });
  }

  #report(whiteboard_stage: WhiteboardStage["whiteboard_stage"], ids: Partial<WhiteboardStage>): void {
    this.#transport.diagnostic?.({ event_type: "whiteboard_stage", whiteboard_stage, ...ids });
  }
}

/**
 * A 404 gets the general text, though it takes the rights away just as a 403 does.
 */
function failureText(error: unknown): string {
  if (error instanceof ApiRequestError && error.status === 403) return NO_ACCESS;
  return hasErrorStatus(error, 409, 410) ? CLOSED : NOT_SAVED;
}
