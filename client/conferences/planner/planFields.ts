import { serverNow } from "../../../shared/serverClock.ts";
import { localTimeZone } from "../../session/availability/zonedTimeRules.ts";
import { formatLocalDateTime, localStartCandidates } from "../schedule/meetingTimeRules.ts";
import type { ConferenceJoinPolicy } from "../../records/conference.ts";
import type { ConferenceRecurrence } from "../../records/conferencePlan.ts";
import type { FoundUser } from "../../records/search.ts";
import { plannerOffers, type PlannerOffers, type PlannerSetup } from "./PlannerSetup.ts";

/** What the user has chosen and typed so far. */
export interface PlanFields {
  /** Of the plan that is changed, as it was when the change began. */
  revision?: number;
  title: string;
  description: string;
  spaceId: string;
  chatId: string;
  startsNow: boolean;
  /** On the wall in that zone. */
  date: string;
  time: string;
  timeZone: string;
  /** Which of the two instants is meant where the clocks pass a time twice. */
  fold: 0 | 1;
  minutes: string;
  recurrence: ConferenceRecurrence;
  autoStart: boolean;
  users: readonly FoundUser[];
  emails: readonly string[];
  guestEntry: ConferenceJoinPolicy;
  hasPassword: boolean;
  password: string;
  autoStartRecording: boolean;
}

const HOUR_MS = 3_600_000;
const HALF_HOUR_MS = HOUR_MS / 2;
const MINUTE_MS = 60_000;

export function initialPlanFields(setup: PlannerSetup, now = serverNow()): PlanFields {
  const { chat, edited, draft, spaces, invitations = [] } = setup;
  const plan = edited?.planning;
  const active = invitations.filter(({ status }) => status === "active");
  const timeZone = plan?.time_zone || localTimeZone();
  const plannedStart =
    Date.parse(edited?.planned_start_at ?? "") || Math.ceil((now + HOUR_MS) / HALF_HOUR_MS) * HALF_HOUR_MS;
  const [date = "", time = ""] = formatLocalDateTime(plannedStart, timeZone).split("T");
  const isMeant = (instant: string) => isSameMinute(Date.parse(instant), plannedStart);
  return {
    revision: plan?.revision,
    title: edited?.title ?? draft?.title ?? "",
    description: edited?.description ?? "",
    spaceId: chat?.spaceId ?? edited?.space_id ?? (draft?.spaceId || spaces[0]?.id) ?? "",
    chatId: chat?.id ?? (plan?.in_chat ? edited?.chat_conversation_id : undefined) ?? "",
    startsNow: edited ? plan?.start_immediately === true : !draft?.startsLater,
    date,
    time,
    timeZone,
    fold: edited && localStartCandidates(`${date}T${time}`, timeZone).findIndex(isMeant) === 1 ? 1 : 0,
    minutes: String(edited?.planned_duration_minutes ?? 60),
    recurrence: plan?.recurrence ?? { frequency: "none", interval: 1 },
    autoStart: plan?.auto_start ?? true,
    users: active.flatMap(({ user_id, display_name, avatar_url }) =>
      user_id ? [{ user_id, display_name, avatar_url }] : [],
    ),
    emails: active.flatMap(({ user_id, email }) => (email && !user_id ? [email] : [])),
    guestEntry: "approval_required",
    hasPassword: false,
    password: "",
    autoStartRecording: edited?.auto_start_recording ?? false,
  };
}

/** What the fields mean under this setup: a choice that is not offered does not count. */
export function readPlan(fields: PlanFields, setup: PlannerSetup) {
  const offers: PlannerOffers = plannerOffers(setup);
  const startsNow = !offers.schedule || (offers.startNow && fields.startsNow);
  const localStart = `${fields.date}T${fields.time}`;
  return {
    offers,
    startsNow,
    localStart,
    /** The instants that the local start may mean. Empty where there is no such time. */
    candidates: startsNow ? [] : localStartCandidates(localStart, fields.timeZone),
    /** People are invited by name and address. Otherwise they come through the chat or by the link. */
    invites: offers.capabilities.enabled && !(setup.chat && startsNow),
    timeZone: startsNow ? setup.edited?.planning?.time_zone || localTimeZone() : fields.timeZone.trim(),
  };
}

export type PlanReading = ReturnType<typeof readPlan>;

function isSameMinute(one: number, other: number): boolean {
  return Math.floor(one / MINUTE_MS) === Math.floor(other / MINUTE_MS);
}
