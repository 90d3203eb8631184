import { currentLogin } from "../../login.ts";
import {
  apiGetOwnModeration,
  apiListModerationReports,
  apiSetModerationUserStatus,
  apiUpdateModerationReport,
} from "../../../core/endpoints/moderation.ts";
import { hasErrorCode } from "../../../core/requests/ApiRequestError.ts";
import { describeFailure } from "../../../core/requests/networkErrors.ts";
import type { ModerationReport } from "../../../records/moderation.ts";
import type { AppRuntime } from "../../../runtime/runtime.ts";
import { moderationQueue } from "./moderationQueue.ts";
import type { QueueAction } from "./queueRules.ts";

export interface ModerationHandlers {
  loadModerationQueue(): Promise<void>;
  actOnReport(report: ModerationReport, action: QueueAction): Promise<void>;
}

declare module "../../../runtime/runtime.ts" {
  interface Handlers {
    moderation: ModerationHandlers;
  }
}

export function createModerationHandlers(app: AppRuntime): ModerationHandlers {
  const queue = app.slice(moderationQueue);
  let lastLoad = 0;

  function loadModerationQueue() {
    queue.set({ error: "" });
    return readQueue();
  }

  /** The error stays: another action may have failed meanwhile. */
  async function readQueue() {
    const login = currentLogin(app);
    if (!login) return;
    const load = ++lastLoad;
    const isCurrent = () => load === lastLoad && login.isCurrent();
    const { status, reason, targetIsAI } = queue.get().filters;
    try {
      const isOperator = (await apiGetOwnModeration(login.accessToken)).is_operator === true;
      if (!isCurrent()) return;
      queue.set({ isOperator });
      if (!isOperator) return;
      const filter = { status, reason, targetIsAI: targetIsAI ? targetIsAI === "true" : undefined };
      const { reports } = await apiListModerationReports(login.accessToken, filter);
      if (isCurrent()) queue.set({ reports: reports ?? [] });
    } catch (error) {
      if (isCurrent()) queue.set({ error: describeFailure(error, "Не удалось загрузить очередь.") });
    }
  }

  async function actOnReport(report: ModerationReport, action: QueueAction) {
    const login = currentLogin(app);
    const { runningReportIds } = queue.get();
    if (!login || runningReportIds.includes(report.id)) return;
    queue.set({ runningReportIds: [...runningReportIds, report.id], error: "", notice: "" });
    try {
      await sendAction(login.accessToken, report, action);
      if (!login.isCurrent()) return;
      if (action === "restore_user") queue.set({ notice: "Доступ пользователя восстановлен." });
      await readQueue();
    } catch (error) {
      if (!login.isCurrent()) return;
      const isTaken = action === "claim" && hasErrorCode(error, "invalid_moderation_action");
      if (!isTaken) return queue.set({ error: describeFailure(error, "Действие не выполнено.") });
      queue.set({ notice: "Жалобу уже взял другой модератор." });
      await readQueue();
    } finally {
      queue.set((held) => ({ runningReportIds: held.runningReportIds.filter((id) => id !== report.id) }));
    }
  }

  return { loadModerationQueue, actOnReport };
}

function sendAction(token: string, { id, target_user_id = "" }: ModerationReport, action: QueueAction) {
  return action === "restore_user"
    ? apiSetModerationUserStatus(token, target_user_id, "active", `Апелляция по жалобе ${id}`)
    : apiUpdateModerationReport(token, id, { action });
}
