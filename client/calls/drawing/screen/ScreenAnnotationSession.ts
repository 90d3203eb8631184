/*
 * Keeps one set of marks equal among the participants of a shared screen. Viewers send commands to
 * the presenter's session, which applies them, raises the revision and sends the whole set back,
 * one mark a message; a viewer adopts it once every part is there. An epoch names one run of the
 * presenter's set, and revisions are compared only within it. A viewer must call connected or sync
 * and be answered before it can draw. Pointers and previews skip this path: they go straight to
 * everybody and may be lost.
 */
import { isInteger } from "../../../../shared/untrusted.ts";
import { newClientRequestId } from "../../../core/requests/clientRequestId.ts";
import { type Drawing, type DrawingAction, drawnBy, EMPTY_DRAWING } from "../drawingReducer.ts";
import { DrawingSession } from "../DrawingSession.ts";
import {
  type DrawingMark,
  type DrawingPoint,
  isDrawingId,
  isValidDrawingMark,
  isValidDrawingPoint,
  MAX_ANNOTATION_MARKS,
  readMark,
} from "../markRules.ts";
import {
  type ScreenAnnotationMessage,
  type HeardMessage,
  readAnnotation,
  type SendOptions,
} from "./annotationMessages.ts";

export interface ScreenAnnotationInputs {
  /** The id under which the screen is published. */
  source: string;
  self: string;
  presenter: string;
  /** The presenter's set may have been spoken for already, while it was empty. */
  epoch?: string;
  /** Asked already, and perhaps answered. */
  request?: string;
  /** Only listens, as a recorder does. */
  passive?: boolean;
  send(source: string, message: ScreenAnnotationMessage, options?: SendOptions): Promise<void>;
}

/**
 * A snapshot still being gathered. Chunks are kept by index, so they may arrive in any order, and
 * a repeated one just replaces itself.
 */
interface Assembly {
  epoch: string;
  revision: number;
  total: number;
  allow: boolean;
  chunks: Map<number, DrawingMark[]>;
}

const HELLO_SPACING_MS = 300;
const MAX_REMEMBERED = 512;
const MAX_PREVIEW_POINTS = 16;

const SEND_FAILED = "Не удалось передать пометки. Проверьте соединение и повторите действие.";
const REFUSED = "Не удалось добавить пометку. Проверьте разрешение ведущего или очистите ненужные пометки.";
const FULL = "На экране слишком много пометок. Очистите ненужные и повторите.";

/** The marks on one shared screen. The presenter's client keeps them for everybody, and the others mirror its set. */
export class ScreenAnnotationSession extends DrawingSession {
  readonly self: string;
  readonly presenter: string;
  readonly #passive: boolean;
  readonly #send: ScreenAnnotationInputs["send"];
  /**
   * Ids of commands already handled, so that one delivered twice is applied once. The earliest is
   * dropped beyond 512.
   */
  readonly #seen = new Set<string>();
  readonly #lastHello = new Map<string, number>();
  #source: string;
  /**
   * Empty for a viewer until it adopts its first snapshot.
   */
  #epoch: string;
  /**
   * The id of the hello that still waits for an answer, empty when none does.
   */
  #request: string;
  /**
   * Changes only on the presenter's side. Viewers keep the marks they receive in the state alone.
   */
  #drawing: Drawing = EMPTY_DRAWING;
  #assembly: Assembly | null = null;
  #alive = true;

  constructor({ source, self, presenter, epoch, request = "", passive = false, send }: ScreenAnnotationInputs) {
    const owner = self === presenter;
    super(owner ? { ready: true, allowOthers: true, revision: 0 } : {});
    this.self = self;
    this.presenter = presenter;
    this.#source = source;
    this.#epoch = owner ? (epoch ?? newClientRequestId()) : "";
    this.#request = request;
    this.#passive = passive;
    this.#send = send;
  }

  get source(): string {
    return this.#source;
  }

  get owner(): boolean {
    return this.self === this.presenter;
  }

  get canDraw(): boolean {
    return !this.#passive && this.state.ready && (this.owner || this.state.allowOthers);
  }

  command(action: DrawingAction): void {
    if (!this.canDraw) return;
    if (this.state.error) this.update({ error: "" });
    const id = newClientRequestId();
    // A viewer's own state stays as it is here: its mark appears when the presenter's snapshot
    // comes back.
    if (this.owner) this.#apply(this.self, id, action);
    else this.#transmit({ type: "command", epoch: this.#epoch, id, action }, { to: this.presenter });
  }

  point(point: DrawingPoint): void {
    if (!this.canDraw || !isValidDrawingPoint(point)) return;
    this.update({ pointer: { author: this.self, point, at: Date.now() } });
    this.#transmit({ type: "pointer", epoch: this.#epoch, point }, { mayBeLost: true });
  }

  preview(mark: DrawingMark): void {
    if (!this.canDraw || !isValidDrawingMark(mark)) return;
    // The check above guarantees at least one point, so the step is at least 1. With 96 points it
    // is 6: indexes 0, 6 and so on to 90, then the last one, 95, make 17 points.
    const step = Math.ceil(mark.points.length / MAX_PREVIEW_POINTS);
    const points = mark.points.filter((_, index) => index % step === 0 || index === mark.points.length - 1);
    this.#transmit({ type: "preview", epoch: this.#epoch, mark: { ...mark, points } }, { mayBeLost: true });
  }

  sync(): void {
    if (this.owner || this.#passive || !this.#alive) return;
    // A new id makes answers to earlier hellos stale, except for a snapshot that has already begun
    // to arrive.
    this.#request = newClientRequestId();
    const { revision } = this.state;
    this.#transmit({ type: "hello", request: this.#request, revision, epoch: this.#epoch }, { to: this.presenter });
  }

  connected(): void {
    if (this.owner) this.update({ ready: true });
    else this.sync();
  }

  disconnected(): void {
    // Marks, epoch and revision stay, so that the next hello can be answered with "current" if
    // nothing has changed.
    this.update({ ready: false, pointer: null, preview: null });
  }

  /** For listeners that never ask. */
  broadcast(): void {
    if (this.owner && !this.#passive) this.#sendSnapshot();
  }

  /** The presenter's screen was published again, and its marks go on. */
  republish(source: string): void {
    if (!this.owner || source === this.#source) return;
    this.#source = source;
    // Viewers may ask again right after the change, and the spacing must not hold back their first
    // hello.
    this.#lastHello.clear();
    this.update({ pointer: null, preview: null });
  }

  receive(sender: string, received: unknown): void {
    const message = readAnnotation(this.#source, received);
    if (!message || !this.#alive) return;
    // Live messages are treated alike on both sides. They end here even when they are dropped.
    if (this.#hearLive(sender, message)) return;
    if (this.owner) this.#hearParticipant(sender, message);
    else if (sender === this.presenter && isDrawingId(message.epoch)) this.#hearPresenter(message, message.epoch);
  }

  dispose(): void {
    this.#alive = false;
  }

  protected override update(patch: Parameters<DrawingSession["update"]>[0]): void {
    // A send may fail after dispose, and its error must no longer reach the state.
    if (this.#alive) super.update(patch);
  }

  #hearLive(sender: string, { type, epoch, point, mark: drawn }: HeardMessage): boolean {
    if (type !== "pointer" && type !== "preview") return false;
    const { ready, allowOthers, marks } = this.state;
    if (!ready || epoch !== this.#epoch || (sender !== this.presenter && !allowOthers)) return true;
    const at = Date.now();
    if (type === "pointer") {
      if (isValidDrawingPoint(point))
        this.update({ pointer: { author: sender, point: { x: point.x, y: point.y }, at } });
    } else {
      const mark = readMark(drawn, sender);
      // A late preview of a mark that is already in the set would draw it twice.
      if (mark && !marks.some(({ id }) => id === mark.id)) this.update({ preview: { mark, at } });
    }
    return true;
  }

  #hearParticipant(sender: string, { type, request, epoch, revision, id, action }: HeardMessage): void {
    if (type === "hello" && isDrawingId(request)) {
      const now = Date.now();
      // A sender not heard before counts as infinitely long ago, so its first hello passes.
      if (now - (this.#lastHello.get(sender) ?? -Infinity) < HELLO_SPACING_MS) return;
      this.#lastHello.set(sender, now);
      forgetEarliest(this.#lastHello);
      // Epoch and revision must both match, since equal revisions of different epochs say nothing
      // about the marks.
      if (epoch === this.#epoch && revision === this.state.revision)
        this.#transmit({ type: "current", request, epoch, revision: this.state.revision }, { to: sender });
      else this.#sendSnapshot(sender, request);
    } else if (type === "command" && epoch === this.#epoch && isDrawingId(id)) this.#apply(sender, id, action);
  }

  #hearPresenter(message: HeardMessage, epoch: string): void {
    const { type, request, revision } = message;
    if (type === "rejected" && epoch === this.#epoch) return this.update({ error: REFUSED });
    // Without the first test, an empty request in a message would match when nothing has been
    // asked.
    const answers = this.#request !== "" && request === this.#request;
    // A passive session sends no hello, so it accepts a snapshot addressed to no request, even
    // from a new epoch.
    const isBroadcast = this.#passive && type === "snapshot" && request === undefined;
    // The rest of an answer still counts when we have asked again meanwhile.
    const isBegun = type === "snapshot" && epoch === this.#assembly?.epoch;
    if (epoch !== this.#epoch && !answers && !isBroadcast && !isBegun) return;
    if (type === "current" && answers && epoch === this.#epoch && revision === this.state.revision) {
      this.#request = "";
      this.update({ ready: true });
    } else if (type === "snapshot") this.#collect(message, epoch);
  }

  #collect({ revision, allow, total, index, marks }: HeardMessage, epoch: string): void {
    if (!Number.isSafeInteger(revision) || typeof allow !== "boolean" || !isInteger(total) || !isInteger(index)) return;
    const set = { epoch, revision: Number(revision), total, allow };
    if (set.revision < 0 || total < 1 || total > MAX_ANNOTATION_MARKS || index < 0 || index >= total) return;
    if (!Array.isArray(marks) || marks.length > 1) return;
    const read = marks.flatMap((mark) => readMark(mark) ?? []);
    // One unreadable mark discards the chunk, or the set would be adopted with a gap. Older
    // revisions are ignored only within the same epoch.
    if (read.length < marks.length || (epoch === this.#epoch && set.revision < this.state.revision)) return;

    const held = this.#assembly?.epoch === epoch ? this.#assembly : null;
    if (held && held.revision > set.revision) return;
    // A newer revision starts afresh: if 2 of 3 chunks of revision 4 are here and one of revision
    // 5 arrives, the two are dropped.
    const assembly = held?.revision === set.revision ? held : { ...set, chunks: new Map<number, DrawingMark[]>() };
    this.#assembly = assembly;
    // Chunks of one revision must agree with the first about total and permission.
    if (assembly.total !== total || assembly.allow !== allow) return;
    assembly.chunks.set(index, read);
    // Indexes lie between 0 and total - 1 and the map holds each once, so an equal size means that
    // none is missing.
    if (assembly.chunks.size === total) this.#adopt(assembly);
  }

  #adopt({ epoch, revision, total, allow, chunks }: Assembly): void {
    // Goes by index and not by arrival, which keeps the presenter's order of marks.
    const marks = Array.from({ length: total }, (_, index) => chunks.get(index) ?? []).flat();
    if (new Set(marks.map(({ id }) => id)).size < marks.length) return;
    this.#epoch = epoch;
    this.#assembly = null;
    this.#request = "";
    this.update({ ready: true, revision, allowOthers: allow, marks, error: "", preview: null });
  }

  #apply(sender: string, commandId: string, action: unknown): void {
    if (this.#seen.has(commandId)) return;
    // Remembered before any check, so a refused command stays refused when it is delivered again.
    this.#seen.add(commandId);
    forgetEarliest(this.#seen);

    const isPresenter = sender === this.presenter;
    if (!isPresenter && !this.state.allowOthers) return this.#reject(sender);
    // Object turns null or undefined into an empty object, so the destructuring can't throw on a
    // malformed action.
    const { type, enabled } = Object(action) as HeardMessage;
    if (type === "permission" || type === "clear-all") {
      if (!isPresenter) return;
      if (type === "clear-all") this.#change(EMPTY_DRAWING);
      else if (typeof enabled === "boolean") this.#change(this.#drawing, { allowOthers: enabled, pointer: null });
      return;
    }
    const drawing = drawnBy(sender, action, this.#drawing, MAX_ANNOTATION_MARKS);
    // Without a result nothing has changed, so neither a new revision nor a message goes out.
    if (drawing === "refused") this.#reject(sender);
    else if (drawing) this.#change(drawing);
  }

  #reject(sender: string): void {
    if (sender === this.self) this.update({ error: FULL });
    else this.#transmit({ type: "rejected", epoch: this.#epoch }, { to: sender });
  }

  #change(drawing: Drawing, patch: Parameters<DrawingSession["update"]>[0] = {}): void {
    this.#drawing = drawing;
    // Must come before the snapshot, which reads marks, revision and permission from the state.
    this.update({ ...patch, marks: drawing.marks, preview: null, revision: this.state.revision + 1 });
    this.#sendSnapshot();
  }

  #sendSnapshot(to?: string, request?: string): void {
    const { marks, revision, allowOthers: allow } = this.state;
    // An empty set still needs one message to tell viewers that it is empty: total 1, index 0 and
    // no marks. Three marks make three messages.
    const total = Math.max(1, marks.length);
    for (let index = 0; index < total; index++) {
      const chunk = {
        epoch: this.#epoch,
        revision,
        request,
        allow,
        total,
        index,
        marks: marks.slice(index, index + 1),
      };
      this.#transmit({ type: "snapshot", ...chunk }, { to });
    }
  }

  #transmit(message: ScreenAnnotationMessage, options: SendOptions): void {
    // Nobody waits for the sending, so a failure shows up later as an error in the state.
    this.#send(this.#source, message, options).catch(() => this.update({ error: SEND_FAILED }));
  }
}

function forgetEarliest(remembered: Set<string> | Map<string, number>): void {
  // Sets and maps iterate in order of insertion, so the first key is the oldest. Removing one is
  // enough, as this runs after each single addition.
  const [earliest] = remembered.keys();
  if (remembered.size > MAX_REMEMBERED && earliest !== undefined) remembered.delete(earliest);
}
