import { hasConferenceChat, isManagementOnlyConference } from "../../calls/state/conferences/conferenceRules.ts";
import type { ConferenceWaitPhase } from "../../calls/state/conferenceView.ts";
import type { Conference } from "../../records/conference.ts";

export type Entry = ReturnType<typeof readEntry>;

/** How the way into a conference stands for this user. */
export function readEntry(
  conference: Conference,
  { waitPhase, busy, isDue }: { waitPhase?: ConferenceWaitPhase; busy: boolean; isDue: boolean },
) {
  const { status, planning, reusable } = conference;
  const isEnding = status === "ending";
  // The permanent conference of a chat begins anew with the next call.
  const isOver = status === "cancelled" || (status === "finished" && !reusable);
  const isPending = conference.current_user_join_state === "pending_approval";
  const isConnecting = waitPhase === "connecting";
  const isWaiting = waitPhase === "waiting" || isConnecting;
  const manages = conference.can_manage_settings === true && !isOver && !isEnding;
  const canCancel = status === "planned" && !planning && !reusable;
  const isScheduled =
    planning?.schedule_version === 1 && status === "planned" && (!isDue || conference.can_manage_settings !== true);
  const awaitsStart = status !== "cancelled" && (isManagementOnlyConference(conference) || isWaiting);
  return {
    /** The first that holds decides what the page says and offers. */
    stage: isScheduled
      ? ("scheduled" as const)
      : awaitsStart
        ? ("awaitingStart" as const)
        : isOver || isEnding
          ? ("over" as const)
          : isPending
            ? ("pending" as const)
            : ("ready" as const),
    awaitsStart,
    isConnecting,
    /** The wait begins by itself with the page, so without a phase it is on. */
    isWaitOn: waitPhase === undefined || isWaiting,
    hasWaitFailed: waitPhase === "failed",
    isDue,
    isOver,
    isEnding,
    isPending,
    hasChat: hasConferenceChat(conference),
    manages,
    needsPassword: conference.password_required === true && !manages && !isOver && !isEnding,
    isJoinBlocked: busy || isPending || isEnding,
    canRecord: status === "ongoing" && conference.can_control_recording === true,
    canCancel,
    canEnd: conference.can_end_call === true && (status === "ongoing" || canCancel),
  };
}

export function statusBadge(conference: Conference, { awaitsStart, isOver, isEnding }: Entry) {
  if (awaitsStart) return { variant: "warning", label: "Ожидает начала" } as const;
  // The permanent conference of a chat is neither planned nor finished between its calls.
  const { reusable, planning, status } = conference;
  if (reusable && !planning && !isOver && !isEnding && status !== "ongoing") return undefined;
  switch (status) {
    case "ongoing":
      return { variant: "accent", label: "Идёт сейчас" } as const;
    case "cancelled":
      return { variant: "danger", label: "Отменена" } as const;
    case "finished":
      return { variant: undefined, label: "Завершена" } as const;
    case "ending":
      return { variant: "warning", label: "Завершается" } as const;
    default:
      return { variant: "info", label: "Запланирована" } as const;
  }
}

/** What comes of pressing "Присоединиться". */
export function joinNote(conference: Conference, entry: Entry): string {
  if (mustBeAdmitted(conference, entry)) return "Участник конференции подтвердит ваш вход.";
  // Of the permanent conferences, which begin anew with whoever comes first.
  if (conference.status !== "ongoing" && conference.reusable) {
    return "Сейчас на встрече никого нет. Вы начнёте её, и участникам чата поступит вызов.";
  }
  return "Всё готово для подключения.";
}

/** What stands in the place of the join form, while there is nothing to join. */
export function entryNotice(conference: Conference, entry: Entry): { title: string; text: string } {
  switch (entry.stage) {
    case "scheduled":
      return {
        title: entry.isDue ? "Ожидаем начала встречи" : "Встреча запланирована",
        text: conference.planning?.auto_start
          ? "Конференция начнётся автоматически. Участникам Велмо поступит вызов."
          : "Конференцию начнёт организатор.",
      };
    case "awaitingStart":
      return {
        title: entry.isConnecting ? "Подключаем к конференции" : "Конференция ещё не началась",
        text: entry.isConnecting
          ? "Проверяем условия входа. Микрофон и камера будут выключены."
          : entry.isWaitOn
            ? "Оставайтесь на этой странице — мы подключим вас автоматически, когда начнётся звонок."
            : "Ожидание остановлено. Вы можете возобновить его в любой момент.",
      };
    case "over":
      return {
        title:
          conference.status === "cancelled"
            ? "Встреча отменена"
            : entry.isOver
              ? "Встреча завершена"
              : "Встреча завершается",
        text:
          entry.isOver && entry.hasChat
            ? "Переписка и материалы встречи доступны в чате."
            : "Подключиться к этой встрече уже нельзя.",
      };
    default:
      return {
        title: "Запрос на вход отправлен",
        text: "Ждём подтверждения участника конференции. Оставайтесь на этой странице.",
      };
  }
}

/** Guests ask to come in; whoever belongs to the meeting does not. */
function mustBeAdmitted({ join_policy, current_user_join_state, planning }: Conference, { manages }: Entry): boolean {
  return (
    join_policy === "approval_required" && current_user_join_state !== "approved" && !planning?.invited && !manages
  );
}
