import type { PendingImageEdit } from "../../../core/media/fileEditMeta.ts";
import { hasErrorCode, hasErrorStatus } from "../../../core/requests/ApiRequestError.ts";
import type { ImageEditJob } from "../../../records/imageEdit.ts";

/** A paid job as the device remembers it, from before its request until it is applied or discarded. */
export interface ImageEditOperation {
  readonly pending: PendingImageEdit;
  /** Unknown for an operation that only its photo remembered. */
  readonly startedAt?: number;
  /** The picture as it was when the job started. */
  readonly before?: File;
  readonly result?: File;
  /** The `textId` of the draft whose post has this cover. None once the user has taken it out. */
  readonly coverOf?: string;
}

/** Ours, not the server's: a request that the server has never heard of. */
const REQUEST_LOST = "request_lost";
/** Many times what a request may take, so that nothing can still be on its way. */
const LOST_AFTER_MS = 5 * 60_000;

const ERROR_TEXTS = new Map(
  Object.entries({
    image_edit_quota: "Недостаточно токенов пространства или период оплаты завершён.",
    image_edit_unavailable: "Редактирование с ИИ сейчас недоступно.",
    image_edit_expired: "Результат больше недоступен. Уже применённые изменения сохранены в черновике.",
    permission_denied: "Доступ к чату или пространству изменился.",
    forbidden: "Нет доступа к этому чату или платящему пространству.",
    provider_refused: "Модель не смогла выполнить запрос. Попробуйте описать изменение иначе.",
    provider_unavailable: "Не удалось связаться с моделью.",
    provider_authentication: "Провайдер отклонил серверный ключ доступа. Сообщите администратору.",
    provider_credits:
      "У провайдера недостаточно средств для этого запроса. Сообщите администратору; токены пространства не списаны.",
    provider_model_unavailable: "Модель редактирования сейчас недоступна у провайдера.",
    provider_input_too_large: "Провайдер не принимает изображение такого размера. Уменьшите его и повторите запрос.",
    provider_invalid_request:
      "Провайдер не смог принять запрос на редактирование. Можно продолжить обычными инструментами.",
    provider_generation_failed:
      "Провайдер не смог создать изображение. Можно повторить запрос или продолжить обычными инструментами.",
    provider_error: "Провайдер отклонил запрос на редактирование. Можно продолжить обычными инструментами.",
    provider_rate_limit: "Модель перегружена. Попробуйте позже.",
    billing_unavailable: "Период оплаты или доступ к пространству изменился.",
    storage: "Не удалось сохранить изображение на устройстве. Освободите место и повторите сохранение.",
    [REQUEST_LOST]: "Запрос не дошёл до сервера. Можно повторить его.",
  }),
);

export function imageEditErrorText(code = ""): string {
  return ERROR_TEXTS.get(code) ?? "Не удалось завершить обработку. Ваш черновик сохранён.";
}

export function isImageEditPending(job: ImageEditJob | undefined): boolean {
  return !job || job.status === "queued" || job.status === "processing" || job.status === "settling";
}

/** A finished job counts too until its picture is here: a new one would pay for it again. */
export function awaitsPicture(operation: ImageEditOperation | undefined): boolean {
  if (!operation || operation.result) return false;
  const { job } = operation.pending;
  return isImageEditPending(job) || job?.status === "completed";
}

export function isReconciling(operation: ImageEditOperation | undefined): boolean {
  return operation?.pending.job?.status === "reconciliation";
}

/** No new job may start beside it. */
export function isUnsettled(operation: ImageEditOperation | undefined): boolean {
  return awaitsPicture(operation) || isReconciling(operation);
}

export function jobFailureText(operation: ImageEditOperation | undefined): string {
  const job = operation?.pending.job;
  return job?.status === "failed" ? imageEditErrorText(job.error_code) : "";
}

/** After any other failure the server may have accepted the job, and may charge for it. */
export function isCertainRefusal(failure: unknown): boolean {
  return (
    hasErrorStatus(failure, 400, 401, 402, 403, 404, 413, 415, 422, 429) ||
    (hasErrorStatus(failure, 503) && hasErrorCode(failure, "image_edit_unavailable"))
  );
}

/** Stands in for the job of a request that never arrived, which would otherwise be waited for without end. */
export function lostJob(operation: ImageEditOperation, failure: unknown, now: number): ImageEditJob | undefined {
  const { pending, startedAt = now } = operation;
  if (pending.jobId || !hasErrorStatus(failure, 404) || now - startedAt < LOST_AFTER_MS) return undefined;
  return { id: "", status: "failed", error_code: REQUEST_LOST };
}

export function withJob(operation: ImageEditOperation, job: ImageEditJob): ImageEditOperation {
  return { ...operation, pending: { ...operation.pending, jobId: job.id, job } };
}
