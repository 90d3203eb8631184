/*
 * Takes orders for edited or generated pictures in a chat, runs them in the background and hands
 * out the results. An order is checked for a repeat, for rights, for a usable photo and for the
 * space's daily tokens, then queued and answered at once. The job then moves on by itself through
 * its statuses while the client asks for its record. All routes share one kept list of jobs, and a
 * job is visible solely to its user within its conversation.
 */
import { randomUUID } from "node:crypto";
import { setTimeout as sleep } from "node:timers/promises";
import type { ImageEditCapabilities, ImageEditJob } from "../../../../client/records/imageEdit.ts";
import { visibleMessage } from "../../chats/history.ts";
import { callerSeat, canSend, requireRight, type Seat } from "../../chats/membership.ts";
import type { UploadedFile } from "../../fileStore.ts";
import { fileReply } from "../../http/fileReply.ts";
import { Refusal } from "../../http/replies.ts";
import type { SignedRequest } from "../../http/router.ts";
import type { Messenger } from "../../messenger.ts";
import type { StoredFile } from "../../organisation.ts";
import { pictureSize } from "../attachments/pictureSize.ts";
import { createFailsOnce } from "./failsOnce.ts";

interface StoredJob {
  /**
   * Replaced as a whole at every step and never changed in place, so a record already handed out
   * stays as it was.
   */
  record: ImageEditJob;
  userId: string;
  conversationId: string;
  /**
   * Chosen by the client; repeating it in the same chat finds this job instead of making another.
   */
  requestId: string;
  spaceId: string;
  prompt: string;
  createdAt: number;
  /** The photo to edit, while the job runs. A cover has none. */
  source?: StoredFile;
  /**
   * Set before the job is completed, and withheld until then.
   */
  result?: StoredFile;
}

const JOBS = "/v1/conversations/:id/image-edits";
const PRICE = 4160;
/** What a space may spend within a day: twelve pictures. */
const DAILY_TOKENS = 50_000;
const DAY_MS = 24 * 60 * 60_000;
/**
 * The pause before a step, multiplied by the answerPace setting.
 */
const STEP_MS = 900;
const RECONCILING_MS = 8000;
/** A prompt with this word has its charge checked for a while before the picture is given out. */
const RECONCILES = "#сверка";
const MAX_PROMPT = 4000;
const MAX_SOURCE_BYTES = 20 * 1024 * 1024;
const MAX_SOURCE_PIXELS = 40_000_000;

export function imageEdits(messenger: Messenger): void {
  const { organisation, settings, files, closing } = messenger;
  const jobs = messenger.keep("imageEditJobs", (): StoredJob[] => []);
  const failsOnce = createFailsOnce();
  // Jobs that were kept unfinished start over from processing. One that already has its result
  // does not paint it again.
  for (const job of jobs) if (job.record.status !== "completed" && job.record.status !== "failed") void run(job);

  /** A chat of a space is paid for by that space; elsewhere by any of the user's own. */
  function capabilitiesOf(seat: Seat, userId: string, messageId: string): ImageEditCapabilities {
    // In a chat of a space the list holds at most that space, and nothing if the user has no role
    // there. Elsewhere it holds every space in which the user has a role.
    const { spaceId } = seat.conversation;
    const spaces = [...organisation.spaces.values()]
      .filter(({ id, roles }) => roles.has(userId) && (!spaceId || id === spaceId))
      .map(({ id, title }) => ({ id, title }));
    // An empty message id means that no message is being edited. Otherwise just the sender of a
    // message may edit its picture.
    const isOwn = !messageId || visibleMessage(organisation, seat, messageId).senderId === userId;
    const enabled = canSend(seat) && isOwn && spaces.length > 0;
    // Covers can be generated in chats of a space alone; photos can be edited in other chats too.
    return { enabled, can_generate: enabled && Boolean(spaceId), owning_space_id: spaceId, spaces };
  }

  // Calling callerSeat first ties the search to a chat in which the caller has a seat. Jobs of
  // other users or chats are passed over, so asking for them looks the same as asking for a job
  // that does not exist.
  function findJob(request: SignedRequest, matches: (job: StoredJob) => boolean): StoredJob | undefined {
    const { conversation } = callerSeat(organisation, request);
    return jobs.find((job) => job.userId === request.user.id && job.conversationId === conversation.id && matches(job));
  }

  function requireJob(request: SignedRequest, matches = (job: StoredJob) => job.record.id === request.param("job")) {
    const job = findJob(request, matches);
    if (!job) throw new Refusal(404, "image_edit_not_found", "Сервер пока не получил этот запрос.");
    return job;
  }

  // Takes a job from queued to completed or failed. It handles its own errors, so callers may
  // start it without waiting.
  async function run(job: StoredJob): Promise<void> {
    // Waits first and then changes the record, so a status is seen for as long as the next step's
    // pause lasts. When the server closes, the sleep is aborted and throws, and the record stays
    // as it was.
    async function advance(changes: Partial<ImageEditJob>, pause = STEP_MS) {
      await sleep(pause * settings.answerPace, undefined, { signal: closing });
      job.record = { ...job.record, ...changes };
      messenger.changed();
    }
    try {
      await advance({ status: "processing" });
      // The failed job stays failed, and repeating its request_id just returns it. A new order
      // with the same prompt passes, because failsOnce remembers the user and text.
      if (failsOnce(job.userId, job.prompt))
        return await advance({ status: "failed", error_code: "provider_generation_failed" });
      // The result is stored before the source is let go: a resumed job with neither would be
      // taken for a cover and painted from its prompt alone.
      job.result ??= files.store(await paint(job));
      job.source = undefined;
      const reconciles = job.prompt.includes(RECONCILES);
      await advance({ status: reconciles ? "reconciliation" : "settling" });
      // The charge is set in the same step as completed, so a job that fails earlier has charged
      // nothing.
      await advance(
        { status: "completed", charged: true, weighted_tokens: PRICE },
        reconciles ? RECONCILING_MS : STEP_MS,
      );
    } catch (error) {
      // Closing is no failure of the job: its status is left unfinished, so that it can be
      // resumed.
      if (closing.aborted) return;
      console.warn("A picture could not be made", error);
      job.record = { ...job.record, status: "failed", error_code: "provider_invalid_request" };
      messenger.changed();
    }
  }

  // The painting module is loaded when the first picture needs it. A job with a source is altered,
  // one without is painted from the prompt. If the server began to close meanwhile, the throw
  // keeps the picture from being stored.
  async function paint({ source, prompt }: StoredJob): Promise<UploadedFile> {
    const { alterPicture, paintCover } = await import("./paintPicture.ts");
    const picture = await (source ? alterPicture(await files.read(source), prompt) : paintCover(prompt));
    closing.throwIfAborted();
    return picture;
  }

  messenger.route(`GET ${JOBS}/capabilities`, (request) =>
    capabilitiesOf(callerSeat(organisation, request), request.user.id, request.query.get("message_id") ?? ""),
  );

  messenger.route(`POST ${JOBS}`, (request): ImageEditJob => {
    const order = request.body.record("metadata");
    const requestId = order.text("request_id");
    // Looked up before the checks, so a retry gets its job back even when the space has since run
    // out of tokens.
    const repeated = findJob(request, (job) => job.requestId === requestId);
    if (repeated) return repeated.record;

    const seat = callerSeat(organisation, request);
    const userId = request.user.id;
    const prompt = order.text("prompt").trim();
    const spaceId = order.text("billing_space_id");
    const generates = order.flag("generate");
    if (!requestId || !prompt || prompt.length > MAX_PROMPT) {
      throw new Refusal(400, "invalid_request", `Опишите изображение: не больше ${MAX_PROMPT} символов.`);
    }
    const allowed = capabilitiesOf(seat, userId, order.text("message_id"));
    // Refuses both an action that is not allowed here and a billing space that is not among those
    // offered for this chat.
    requireRight(
      Boolean((generates ? allowed.can_generate : allowed.enabled) && allowed.spaces?.some(({ id }) => id === spaceId)),
    );
    const image = generates ? undefined : checkedSource(request.body.files("image")[0]);

    // A job that still runs holds its price in reserve; a failed one has given it back.
    const createdAt = Date.now();
    // The window slides: an order counts for 24 hours from its own creation, not until midnight.
    // Jobs of all users and chats billed to the space count together.
    const paid = jobs.filter(
      (job) => job.spaceId === spaceId && job.record.status !== "failed" && createdAt - job.createdAt < DAY_MS,
    );
    // The new order is counted in: with 11 paid jobs, 12 times 4160 is 49920 and passes; with 12
    // it would be 54080 and is refused.
    if ((paid.length + 1) * PRICE > DAILY_TOKENS) {
      throw new Refusal(402, "image_edit_quota", "Недостаточно токенов пространства или период оплаты завершён.");
    }
    const record = { id: randomUUID(), status: "queued", charged: false } as const;
    const job = {
      record,
      userId,
      conversationId: seat.conversation.id,
      requestId,
      spaceId,
      prompt,
      createdAt,
      source: image && files.store(image),
    };
    // Nothing is awaited between the count above and this push, so two orders cannot both take the
    // last place.
    jobs.push(job);
    // Not awaited: the answer goes out with the status queued, and the client asks for progress.
    void run(job);
    return record;
  });

  messenger.route(`GET ${JOBS}/:job`, (request) => requireJob(request).record);

  // Lets a client that never got the answer to its order find the job by the id it chose itself.
  messenger.route(
    `GET ${JOBS}/request/:request`,
    (request) => requireJob(request, (job) => job.requestId === request.param("request")).record,
  );

  messenger.route(`GET ${JOBS}/:job/result`, (request) => {
    const { record, result } = requireJob(request);
    // The picture already exists while its charge is being settled, so the status is checked as
    // well as the file.
    if (record.status !== "completed" || !result) throw new Refusal(409, "image_edit_not_ready", "Результата ещё нет.");
    return fileReply(files, result);
  });
}

/**
 * Tells a picture by its bytes, not by its declared type; a missing file is refused in the same
 * way.
 */
function checkedSource(image: UploadedFile | undefined): UploadedFile {
  const size = image && pictureSize(image.bytes);
  if (!image || !size) throw new Refusal(415, "unsupported_image", "Выберите PNG, JPEG или WebP.");
  // Pixels are limited apart from bytes because a small compressed file can unpack into a huge
  // picture. 8000 by 5000 is exactly the limit and passes.
  if (image.bytes.length > MAX_SOURCE_BYTES || size.width * size.height > MAX_SOURCE_PIXELS) {
    throw new Refusal(413, "image_too_large", "Изображение слишком большое. Уменьшите его и повторите запрос.");
  }
  return image;
}
