import { serverNow } from "../../../shared/serverClock.ts";
import { isValidTimeZone } from "../schedule/meetingTimeRules.ts";
import { validateRecurrence } from "../schedule/recurrenceRules.ts";
import { apiUpdateConferencePlan, type ConferencePlanChange } from "../../core/endpoints/conferencePlanning.ts";
import {
  apiCreateConference,
  apiStartChatConference,
  type ConferenceCreateRequest,
  type ConferenceReply,
  type ConferenceStartRequest,
} from "../../core/endpoints/conferences.ts";
import type { ConferencePlanRequest } from "../../records/conferencePlan.ts";
import type { PlanFields, PlanReading } from "./planFields.ts";
import type { PlannerSetup } from "./PlannerSetup.ts";

/** A request that can be sent again exactly as it was. */
export type PlanSave = { hasPlan: boolean } & (
  | { kind: "create"; request: ConferenceCreateRequest }
  | { kind: "startInChat"; chatId: string; request: ConferenceStartRequest }
  | { kind: "edit"; conferenceId: string; request: ConferencePlanChange }
);

const LONGEST_MINUTES = 1440;

/** Gives the sentence that says what to mend when the plan cannot be saved like this. */
export function preparePlanSave(
  fields: PlanFields,
  setup: PlannerSetup,
  reading: PlanReading,
  emails: readonly string[],
  idempotencyKey: string,
): PlanSave | string {
  const { offers, startsNow, localStart, candidates, invites, timeZone } = reading;
  const { edited, chat } = setup;
  const isSeries = !startsNow && offers.series;
  const brokenRule = isSeries ? validateRecurrence(fields.recurrence, localStart) : "";
  if (brokenRule) return brokenRule;

  const start = startsNow ? "" : (candidates[fields.fold] ?? candidates.at(-1) ?? "");
  const minutes = Number(fields.minutes);
  const isSound =
    fields.title.trim() !== "" &&
    (edited !== undefined || fields.spaceId !== "") &&
    isValidTimeZone(timeZone) &&
    (startsNow || Date.parse(start) > serverNow()) &&
    Number.isInteger(minutes) &&
    minutes >= 1 &&
    minutes <= LONGEST_MINUTES &&
    !(offers.access && fields.hasPassword && !fields.password.trim());
  if (!isSound) {
    return startsNow
      ? "Заполните название, проверьте длительность и пароль."
      : "Заполните название, проверьте будущее время начала, длительность и пароль.";
  }

  // Their order is that of the request.
  const planning: ConferencePlanRequest | undefined = invites
    ? {
        ...(offers.capabilities.immediate_enabled && { start_immediately: startsNow }),
        ...(isSeries && {
          schedule_version: 1,
          recurrence: { ...fields.recurrence, fold: fields.fold },
          auto_start: Boolean(offers.capabilities.auto_start_enabled) && fields.autoStart,
          local_start: localStart,
        }),
        user_ids: fields.users.map(({ user_id }) => user_id),
        emails: [...emails],
        time_zone: timeZone,
        ...(edited ? { revision: fields.revision } : { idempotency_key: idempotencyKey }),
      }
    : undefined;
  const title = fields.title.trim();
  const description = fields.description.trim();
  const hasPlan = planning !== undefined;
  if (edited) {
    const request: ConferencePlanChange = {
      title,
      description,
      planned_start_at: start,
      planned_duration_minutes: minutes,
      auto_start_recording: fields.autoStartRecording,
      planning,
    };
    return { kind: "edit", hasPlan, conferenceId: edited.id, request };
  }
  const request: ConferenceStartRequest = {
    title,
    description,
    plannedStartAt: start || undefined,
    plannedDurationMinutes: minutes,
    ...(offers.access && {
      joinPolicy: fields.guestEntry,
      password: fields.hasPassword ? fields.password : "",
      autoStartRecording: fields.autoStartRecording,
    }),
  };
  if (chat && startsNow) return { kind: "startInChat", hasPlan, chatId: chat.id, request };
  const place = { spaceId: fields.spaceId, chatConversationId: fields.chatId || undefined };
  return { kind: "create", hasPlan, request: { planning, ...place, ...request } };
}

export function sendPlanSave(token: string, save: PlanSave): Promise<ConferenceReply> {
  switch (save.kind) {
    case "create":
      return apiCreateConference(token, save.request);
    case "startInChat":
      return apiStartChatConference(token, save.chatId, save.request);
    case "edit":
      return apiUpdateConferencePlan(token, save.conferenceId, save.request);
  }
}
