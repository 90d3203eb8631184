import type { OwnStatusInput } from "../../../core/endpoints/statuses.ts";
import { ApiRequestError } from "../../../core/requests/ApiRequestError.ts";
import { describeFailure } from "../../../core/requests/networkErrors.ts";
import type { AvailabilityKind, AvailabilityStatus } from "../../../records/status.ts";
import { formatIsoDateRu, knownTimeZone, parseOptionalDate, zonedDate, zonedDateToInstant } from "../zonedTimeRules.ts";

export type AwayPreset = (typeof awayReturnPresets)[number]["value"];

export interface StatusDraft {
  kind: AvailabilityKind;
  message: string;
  /** Null until one is chosen: an away status that is opened again then keeps its end. */
  preset: AwayPreset | null;
  returnDate: string;
  zone: string;
  zoneConfirmed: boolean;
}

/** The status and its draft as they were when the editor appeared. */
export interface StatusOrigin {
  status: AvailabilityStatus;
  draft: StatusDraft;
}

export interface StatusReview {
  /** What saving would send. */
  input: OwnStatusInput;
  errors: { message?: string; returnDate?: string; zone?: string };
  dirty: boolean;
  canSave: boolean;
  messageLength: number;
  /** The preset that decides the end; none while the stored end holds. */
  preset: AwayPreset | null;
  earliestReturnDate: string;
  latestReturnDate: string;
}

export const MAX_MESSAGE_LENGTH = 160;
const MINUTE_MS = 60_000;

export const availabilityKindOptions = [
  { value: "available", title: "Доступен", description: "Онлайн автоматически" },
  { value: "away", title: "Отошёл", description: "Онлайн скрыт" },
  { value: "vacation", title: "В отпуске", description: "Онлайн остаётся виден" },
] as const;

export const awayReturnPresets = [
  { value: "30m", label: "30 минут", minutes: 30 },
  { value: "1h", label: "1 час", minutes: 60 },
  { value: "4h", label: "4 часа", minutes: 240 },
  { value: "end_of_day", label: "До конца дня", minutes: Infinity },
] as const;

export function statusOrigin(status: AvailabilityStatus, deviceZone: string, now: number): StatusOrigin {
  const zone = knownTimeZone(status.time_zone) ?? (deviceZone || "UTC");
  const { kind, message = "" } = status;
  const returnDate = defaultVacationReturnDate(status, zone, now);
  return { status, draft: { kind, message, preset: null, returnDate, zone, zoneConfirmed: deviceZone !== "" } };
}

export function reviewStatusDraft(origin: StatusOrigin, draft: StatusDraft, now: number): StatusReview {
  const { status } = origin;
  const { kind, zone } = draft;
  const message = tidyMessage(draft.message);
  const messageLength = graphemeCount(message);
  const preset = draft.preset ?? (status.kind === "away" ? null : "30m");
  const vacationStart = status.kind === "vacation" ? parseOptionalDate(status.starts_at) : undefined;
  const latestReturnDate = vacationReturnDateLimit(vacationStart ?? now, zone);
  const vacation = kind === "vacation" ? vacationEnd(draft, latestReturnDate, now) : undefined;

  let expiresAt = vacation?.expiresAt;
  if (kind === "away")
    expiresAt = preset ? new Date(awayStatusExpiry(preset, now, zone)).toISOString() : status.expires_at;

  const errors = {
    message: messageError(draft.message, messageLength),
    returnDate: vacation?.error,
    zone: kind === "available" || draft.zoneConfirmed ? undefined : "Подтвердите часовой пояс.",
  };
  return {
    input: { kind, message, expiresAt, timeZone: kind === "available" ? undefined : zone },
    errors,
    dirty: isDirty(origin.draft, draft),
    canSave: !Object.values(errors).some(Boolean),
    messageLength,
    preset,
    earliestReturnDate: zonedDate(now, zone, { days: 1 }),
    latestReturnDate,
  };
}

/** Nobody stays away past their own midnight. */
function awayStatusExpiry(preset: AwayPreset, now: number, zone: string): number {
  const minutes = awayReturnPresets.find(({ value }) => value === preset)?.minutes ?? Infinity;
  const midnight = zonedDateToInstant(zonedDate(now, zone, { days: 1 }), zone) ?? now + 24 * 60 * MINUTE_MS;
  return Math.min(now + minutes * MINUTE_MS, midnight);
}

export function describeStatusSaveError(error: unknown): string {
  if (error instanceof ApiRequestError) {
    if (error.status === 429) return describeRetryWait(error.retryAfterSeconds);
    if (error.status === 503) return "Статус временно недоступен. Черновик сохранён — попробуйте ещё раз.";
    if (error.code === "activation_timezone_mismatch") return "Завершите текущий статус перед сменой часового пояса.";
  }
  return describeFailure(error, "Не удалось сохранить статус. Попробуйте ещё раз.");
}

export function describeRetryWait(seconds: number | undefined): string {
  return `Слишком много изменений. Повторите ${seconds === undefined ? "позже" : `через ${seconds} сек`}.`;
}

function defaultVacationReturnDate(status: AvailabilityStatus, zone: string, now: number): string {
  const end = status.kind === "vacation" ? parseOptionalDate(status.expires_at) : undefined;
  return end === undefined ? zonedDate(now, zone, { days: 1 }) : zonedDate(end, zone);
}

function vacationReturnDateLimit(start: number, zone: string): string {
  return zonedDate(start, zone, { months: 1 });
}

function vacationEnd(
  { returnDate, zone }: StatusDraft,
  latest: string,
  now: number,
): { expiresAt?: string; error?: string } {
  if (!returnDate) return { error: "Укажите дату возвращения." };
  const instant = zonedDateToInstant(returnDate, zone);
  if (instant === undefined || instant <= now) return { error: "Дата возвращения должна быть в будущем." };
  // The date itself ends in "г.", which closes the sentence too.
  if (returnDate > latest) return { error: `Не позднее ${formatIsoDateRu(latest).replace(/\.$/, "")}.` };
  return { expiresAt: new Date(instant).toISOString() };
}

function isDirty(initial: StatusDraft, draft: StatusDraft): boolean {
  return (
    availabilityStatusFingerprint(draft) !== availabilityStatusFingerprint(initial) ||
    (draft.kind === "away" && draft.preset !== null) ||
    (draft.kind === "vacation" && draft.returnDate !== initial.returnDate) ||
    draft.zone !== initial.zone
  );
}

function availabilityStatusFingerprint({ kind, message }: StatusDraft): string {
  return `${kind}\0${tidyMessage(message)}`;
}

function messageError(typed: string, length: number): string | undefined {
  if (length > MAX_MESSAGE_LENGTH) return `Не больше ${MAX_MESSAGE_LENGTH} символов.`;
  return hasControlCharacters(typed) ? "Переносы строк и управляющие символы недоступны." : undefined;
}

function tidyMessage(typed: string): string {
  return typed.normalize("NFC").trim();
}

function graphemeCount(text: string): number {
  return [...(Intl.Segmenter ? new Intl.Segmenter().segment(text) : text)].length;
}

/** Line breaks, and the marks that turn the direction of the text around them. */
function hasControlCharacters(text: string): boolean {
  return /[\p{Cc}\u2028-\u202e\u2066-\u2069]/u.test(text);
}
