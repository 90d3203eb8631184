import { useRef, useState } from "react";
import { serverNow } from "../../../../shared/serverClock.ts";
import { useClock } from "../../../core/dates/useClock.ts";
import { hasErrorStatus } from "../../../core/requests/ApiRequestError.ts";
import { rateLimitPauseMs } from "../../../core/requests/retryAfter.ts";
import { askToConfirm } from "../../../look/overlays/questions.tsx";
import type { AvailabilityStatus } from "../../../records/status.ts";
import { useApp } from "../../../runtime/context.ts";
import { loginSignal } from "../../login.ts";
import { secondsUntil } from "../../signIn/signInTexts.ts";
import { browserTimeZone } from "../zonedTimeRules.ts";
import {
  describeRetryWait,
  describeStatusSaveError,
  reviewStatusDraft,
  statusOrigin,
  type StatusDraft,
} from "./statusForm.ts";

export type StatusEditor = ReturnType<typeof useStatusEditor>;

/** The form of the status dialog. It reads the status once: a change from another device does not wipe the draft. */
export function useStatusEditor(status: AvailabilityStatus) {
  const app = useApp();
  const now = useClock(1000);
  const [deviceZone] = useState(browserTimeZone);
  const [origin] = useState(() => statusOrigin(status, deviceZone, now));
  const [draft, setDraft] = useState(origin.draft);
  const [busy, setBusy] = useState(false);
  const [failure, setFailure] = useState("");
  const [retryAt, setRetryAt] = useState<number | null>(null);
  const asking = useRef(false);

  const retrySeconds = secondsUntil(retryAt, now);
  if (retryAt !== null && retrySeconds === 0) {
    setRetryAt(null);
    setFailure("Можно повторить сохранение. Черновик сохранён.");
  }
  const review = reviewStatusDraft(origin, draft, now);
  const blocked = busy || retrySeconds > 0;

  async function send(request: () => Promise<void>) {
    setBusy(true);
    setFailure("");
    try {
      await request();
    } catch (error) {
      setFailure(describeStatusSaveError(error));
      if (hasErrorStatus(error, 429)) setRetryAt(serverNow() + rateLimitPauseMs(error));
    }
    setBusy(false);
  }

  async function confirmLoss(title: string, confirmLabel: string): Promise<boolean> {
    if (!review.dirty) return true;
    // The browser's Back still works while the question stands.
    if (asking.current) return false;
    asking.current = true;
    const confirmed = await askToConfirm({ title, confirmLabel, danger: true, signal: loginSignal(app) });
    asking.current = false;
    return confirmed;
  }

  return {
    draft,
    review,
    busy,
    blocked,
    deviceZone,
    formError: retrySeconds > 0 ? describeRetryWait(retrySeconds) : failure,
    canReset: origin.status.kind !== "available" || Boolean(origin.status.message),

    change(fields: Partial<StatusDraft>) {
      setDraft((held) => ({ ...held, ...fields }));
      if (fields.kind) setFailure("");
    },
    async save() {
      const { dirty, canSave, input } = reviewStatusDraft(origin, draft, serverNow());
      if (!blocked && dirty && canSave) await send(() => app.do.availability.saveUserStatus(input));
    },
    async reset() {
      if (blocked || !(await confirmLoss("Сбросить статус и удалить несохранённые изменения?", "Сбросить"))) return;
      await send(() => app.do.availability.resetUserStatus());
    },
    async close() {
      if (busy || !(await confirmLoss("Закрыть без сохранения изменений статуса?", "Закрыть"))) return;
      app.do.availability.closeStatusEditor();
    },
  };
}
