import type { Conference } from "../../records/conference.ts";
import type { ConferenceInvitation, PlanningCapabilities } from "../../records/conferencePlan.ts";

/** What one opening of the form is for. The fields take their first values from it. */
export interface PlannerSetup {
  capabilities: PlanningCapabilities;
  /** The chat that it was opened from. */
  chat?: PlannerChat & { canManageSettings: boolean };
  /** Offered while nothing of the above says where the meeting belongs. */
  spaces: readonly { id: string; title?: string }[];
  chats: readonly PlannerChat[];
  /** The conference whose plan is changed, with those who are invited to it. */
  edited?: Conference;
  invitations?: readonly ConferenceInvitation[];
  draft?: { title?: string; spaceId?: string; startsLater?: boolean };
}

export interface PlannerChat {
  id: string;
  title: string;
  spaceId?: string;
}

/** What follows from the setup for the form. */
export interface PlannerOffers {
  /** The capabilities, as far as they hold for this plan. */
  capabilities: PlanningCapabilities;
  startNow: boolean;
  schedule: boolean;
  /** Who comes in, and whether it is recorded. */
  access: boolean;
  /** With rules of repetition and a start by itself. */
  series: boolean;
}

export function plannerOffers({ capabilities: given, chat, edited }: PlannerSetup): PlannerOffers {
  const isOlderPlan = edited !== undefined && !edited.planning;
  // Such a plan knows no invitees and no series, whatever the server could do for a new one.
  const capabilities: PlanningCapabilities = isOlderPlan
    ? { ...given, enabled: false, recurrence_enabled: false, auto_start_enabled: false, schedule_version: undefined }
    : given;
  const series = capabilities.schedule_version === 1;
  return {
    capabilities,
    startNow: !isOlderPlan && Boolean(chat || !capabilities.enabled || capabilities.immediate_enabled),
    schedule: !chat || (chat.canManageSettings && capabilities.enabled && series),
    access: !edited && (!chat || chat.canManageSettings),
    series,
  };
}
