import { composerContent, composerState } from "../../conversations/drafts/composerState.ts";
import { openConversation } from "../../conversations/history/openConversation.ts";
import {
  apiCreateScheduledMessage,
  apiDeleteScheduledMessage,
  apiListScheduledMessages,
  apiUpdateScheduledMessage,
  type ScheduledMessageInput,
} from "../../core/endpoints/scheduledMessages.ts";
import type { ComposerSnapshot } from "../../core/messageText/composerSnapshot.ts";
import { describeFailure } from "../../core/requests/networkErrors.ts";
import type { ScheduledMessage, ScheduleFrequency } from "../../records/scheduledMessage.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { defineSlice } from "../../runtime/slice.ts";
import { currentLogin } from "../../session/login.ts";
import { toDateTimeLocalValue } from "./scheduleTexts.ts";

const HOUR_MS = 3_600_000;

const blankPlanner = () => ({
  /** The opening of a chat that all this belongs to. */
  visit: "",
  conversationId: "",
  /** Null until the first answer. */
  queue: null as readonly ScheduledMessage[] | null,
  /** Counts the readings of the queue: only the latest is shown. */
  loadCount: 0,
  isChanging: false,
  /** A text may have been queued by a request that seemed to fail. */
  isInDoubt: false,
  loadError: "",
  error: "",
  sendAt: "",
  frequency: "once" as ScheduleFrequency,
  editingId: "",
});

/** The queue of the open chat, and the form. The form outlives its dialog: a text is changed in the composer. */
export const schedulePlanner = defineSlice("schedulePlanner", "account", blankPlanner);

export function localTimeZone(): string {
  return Intl.DateTimeFormat().resolvedOptions().timeZone || "UTC";
}

export function scheduleBlockReason(app: AppRuntime): string {
  const { composerFiles, composerSticker } = app.slice(composerState).get();
  return composerFiles.length > 0 || composerSticker ? "Пока можно планировать только текстовые сообщения." : "";
}

/** Nothing of another chat, or of an earlier visit to this one, is carried over. */
export function openSchedulePlanner(app: AppRuntime, conversationId: string): void {
  const planner = app.slice(schedulePlanner);
  const visit = `${conversationId} ${app.slice(openConversation).get().openWindow.generation}`;
  planner.set(planner.get().visit === visit ? { error: "" } : { ...blankPlanner(), visit, conversationId });
  const { editingId, sendAt } = planner.get();
  if (!editingId && !(Date.parse(sendAt) > Date.now())) resetScheduleForm(app);
}

export function resetScheduleForm(app: AppRuntime): void {
  const sendAt = toDateTimeLocalValue(new Date(Date.now() + HOUR_MS));
  app.slice(schedulePlanner).set({ editingId: "", frequency: "once", sendAt });
}

export async function loadScheduledMessages(app: AppRuntime): Promise<void> {
  const planner = app.slice(schedulePlanner);
  const login = currentLogin(app);
  if (!login) return;
  planner.set(({ loadCount }) => ({ loadCount: loadCount + 1, loadError: "" }));
  const { visit, conversationId, loadCount } = planner.get();
  const isWanted = () => login.isCurrent() && planner.get().visit === visit && planner.get().loadCount === loadCount;
  try {
    const queue = (await apiListScheduledMessages(login.accessToken, conversationId)).messages ?? [];
    if (!isWanted()) return;
    planner.set({ queue });
    // What was being changed has been cancelled, or has gone out.
    const { editingId } = planner.get();
    if (editingId && !queue.some(({ id }) => id === editingId)) resetScheduleForm(app);
  } catch (error) {
    if (isWanted())
      planner.set({ loadError: describeFailure(error, "Не удалось загрузить запланированные сообщения") });
  }
}

export function startScheduleEdit(app: AppRuntime, scheduled: ScheduledMessage): void {
  const { id: editingId, frequency, next_send_at, body, mentions } = scheduled;
  app.slice(schedulePlanner).set({ editingId, frequency, sendAt: toDateTimeLocalValue(new Date(next_send_at)) });
  app.do.drafts.setComposerText(body, mentions ?? []);
}

export async function saveScheduledMessage(app: AppRuntime): Promise<void> {
  const planner = app.slice(schedulePlanner);
  const { conversationId, editingId, sendAt, frequency, isInDoubt } = planner.get();
  const text = trimmed(app.resource(composerContent).snapshot);
  const time = new Date(sendAt).toJSON();
  if (!text.body || !time || scheduleBlockReason(app)) return;
  const input = { ...text, frequency, sendAt: time, timezone: localTimeZone() };
  const isUntouched = app.do.drafts.watchComposer(conversationId);

  await changeQueue(app, "Не удалось сохранить запланированное сообщение", async (token, isSameVisit) => {
    // The server knows no request ids here, so only the queue tells whether a try without an answer has worked.
    const hasArrived = () => isQueued(token, conversationId, input);
    if (editingId) await apiUpdateScheduledMessage(token, conversationId, editingId, input);
    else if (!isInDoubt || !(await hasArrived())) {
      await apiCreateScheduledMessage(token, conversationId, input).catch(async (error: unknown) => {
        if (isSameVisit()) planner.set({ isInDoubt: true });
        if (!(await hasArrived().catch(() => false))) throw error;
      });
    }
    // By now the composer may hold new words, or the draft of another chat.
    if (isUntouched()) void app.do.drafts.replaceDraft(conversationId, null);
    if (isSameVisit()) resetScheduleForm(app);
  });
}

export function cancelScheduledMessage(app: AppRuntime, id: string): Promise<void> {
  const planner = app.slice(schedulePlanner);
  return changeQueue(app, "Не удалось отменить сообщение", async (token, isSameVisit) => {
    await apiDeleteScheduledMessage(token, planner.get().conversationId, id);
    if (isSameVisit() && planner.get().editingId === id) resetScheduleForm(app);
  });
}

/** One change at a time, so that a double press schedules once. */
async function changeQueue(
  app: AppRuntime,
  failureText: string,
  change: (token: string, isSameVisit: () => boolean) => Promise<void>,
): Promise<void> {
  const planner = app.slice(schedulePlanner);
  const { visit, isChanging } = planner.get();
  const { account } = app;
  const login = currentLogin(app);
  if (!login || isChanging) return;
  const isSameVisit = () => app.account === account && planner.get().visit === visit;
  planner.set({ isChanging: true, error: "" });
  try {
    await change(login.accessToken, isSameVisit);
    if (isSameVisit()) await loadScheduledMessages(app);
  } catch (error) {
    if (isSameVisit()) planner.set({ error: describeFailure(error, failureText) });
    else if (login.isCurrent()) app.do.status.showFailedAction(error, failureText);
  } finally {
    if (isSameVisit()) planner.set({ isChanging: false });
  }
}

async function isQueued(token: string, conversationId: string, input: ScheduledMessageInput): Promise<boolean> {
  const { messages } = await apiListScheduledMessages(token, conversationId);
  return (messages ?? []).some(
    ({ body, frequency, next_send_at }) =>
      body === input.body && frequency === input.frequency && Date.parse(next_send_at) === Date.parse(input.sendAt),
  );
}

/** Mentions keep their places in the shortened text. */
function trimmed({ body, mentions }: ComposerSnapshot): ComposerSnapshot {
  const cut = body.length - body.trimStart().length;
  return {
    body: body.trim(),
    mentions: mentions.map((mention) => ({ ...mention, start: mention.start - cut, end: mention.end - cut })),
  };
}
