import { serverNow } from "../../../shared/serverClock.ts";
import { draftId, draftOf } from "../../conversations/drafts/composerDraft.ts";
import { composerState, composerText } from "../../conversations/drafts/composerState.ts";
import { openConversation } from "../../conversations/history/openConversation.ts";
import { enteredDraft } from "../../conversations/sending/enteredDraft.ts";
import { saveCorrection } from "../../conversations/sending/saveEdit.ts";
import {
  apiCreateScheduledMessage,
  apiDeleteScheduledMessage,
  apiListScheduledMessages,
  apiUpdateScheduledMessage,
  type ScheduledMessageInput,
} from "../../core/endpoints/scheduledMessages.ts";
import type { ComposerSnapshot } from "../../core/messageText/composerSnapshot.ts";
import { describeFailure } from "../../core/requests/networkErrors.ts";
import { UnsendableError } from "../../core/requests/ApiRequestError.ts";
import { askToConfirm } from "../../look/overlays/questions.tsx";
import type { ScheduledMessage } from "../../records/scheduledMessage.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { localTimeZone } from "../../session/availability/zonedTimeRules.ts";
import { currentLogin, loginSignal } from "../../session/login.ts";
import { schedulePlanner } from "./plannerState.ts";
import { editedScheduleId, scheduledEditId } from "./scheduledEdit.ts";
import { toDateTimeLocalValue } from "./scheduleTexts.ts";

const HOUR_MS = 3_600_000;

export interface SchedulingHandlers {
  /** Enter in the composer saves an edit, at the time that the message has, and leaves the field to what comes next. */
  saveScheduleEdit(): Promise<void>;
}

declare module "../../runtime/runtime.ts" {
  interface Handlers {
    scheduling: SchedulingHandlers;
  }
}

export function createSchedulingHandlers(app: AppRuntime): SchedulingHandlers {
  return { saveScheduleEdit: () => saveScheduleEdit(app) };
}

export function scheduleBlockReason(app: AppRuntime): string {
  const { composerFiles, composerSticker } = app.slice(composerState).get();
  return composerFiles.length > 0 || composerSticker ? "Пока можно планировать только текстовые сообщения." : "";
}

/** What was chosen here stays, until its time has passed or the composer holds another message. */
export function openSchedulePlanner(app: AppRuntime): void {
  const planner = app.slice(schedulePlanner);
  planner.set({ error: "" });
  const { formFor, sendAt } = planner.get();
  if (formFor !== editedId(app) || !(Date.parse(sendAt) > serverNow())) fillScheduleForm(app);
}

function fillScheduleForm(app: AppRuntime): void {
  const planner = app.slice(schedulePlanner);
  const formFor = editedId(app);
  const edited = planner.get().queue?.find(({ id }) => id === formFor);
  const time = formFor ? edited?.next_send_at : serverNow() + HOUR_MS;
  planner.set({
    formFor,
    frequency: edited?.frequency ?? "once",
    sendAt: time ? toDateTimeLocalValue(new Date(time)) : "",
  });
}

export async function loadScheduledMessages(app: AppRuntime): Promise<void> {
  const planner = app.slice(schedulePlanner);
  const login = currentLogin(app);
  if (!login) return;
  planner.set({ loadError: "" });
  const conversationId = openChatId(app);
  const isWanted = () => login.isCurrent() && openChatId(app) === conversationId;
  try {
    const queue = (await apiListScheduledMessages(login.accessToken, conversationId)).messages ?? [];
    if (!isWanted()) return;
    const edited = editedId(app);
    if (edited && !queue.some(({ id }) => id === edited)) {
      app.do.status.setErrorText("");
      const isTextLeft = app.do.drafts.endLostEdit(editDraftId(app, edited));
      const rest = isTextLeft ? " Ваш текст остался в поле ввода." : "";
      app.do.status.setNotice(`Запланированное сообщение уже отправлено или отменено.${rest}`);
    }
    planner.set({ queue });
    if (!planner.get().sendAt) fillScheduleForm(app);
  } catch (error) {
    if (isWanted())
      planner.set({ loadError: describeFailure(error, "Не удалось загрузить запланированные сообщения") });
  }
}

/** The chat's draft waits below the edit, and comes back with its end. */
export function startScheduleEdit(app: AppRuntime, { id, body, mentions = [] }: ScheduledMessage): void {
  const fields = { mode: "edit", editingMessageId: scheduledEditId(id), editedBody: body } as const;
  app.do.drafts.openDraft(editDraftId(app, id), draftOf({ body, mentions }, fields));
}

/** As the composer and the form have it. */
export async function saveScheduledMessage(app: AppRuntime): Promise<void> {
  const planner = app.slice(schedulePlanner);
  const { isInDoubt } = planner.get();
  const conversationId = openChatId(app);
  const editingId = editedId(app);
  const text = trimmed(composerText(app));
  const time = chosenTime(app);
  if (!text.body || !time || scheduleBlockReason(app)) return;
  const input = { ...text, ...time };
  const written = editingId ? editDraftId(app, editingId) : conversationId;
  const isUntouched = app.do.drafts.watchComposer(conversationId);

  await changeQueue(app, "Не удалось сохранить запланированное сообщение", async (token, isHere) => {
    // The server knows no request ids here, so only the queue tells whether a try without an answer has worked.
    const hasArrived = () => isQueued(token, conversationId, input);
    if (editingId) await apiUpdateScheduledMessage(token, conversationId, editingId, input);
    else if (!isInDoubt || !(await hasArrived())) {
      await apiCreateScheduledMessage(token, conversationId, input).catch(async (error: unknown) => {
        if (isHere()) planner.set({ isInDoubt: true });
        if (!(await hasArrived().catch(() => false))) throw error;
      });
    }
    if (isUntouched()) void app.do.drafts.replaceDraft(written, null);
    if (isHere()) fillScheduleForm(app);
  });
}

async function saveScheduleEdit(app: AppRuntime): Promise<void> {
  const conversationId = openChatId(app);
  const login = currentLogin(app);
  const id = editedId(app);
  if (!login || !id || !enteredDraft(app)) return;
  app.do.status.setErrorText("");
  const text = trimmed(composerText(app));
  if (!text.body || scheduleBlockReason(app)) return;
  const chosen = chosenTime(app);
  const isSaved = await saveCorrection(app, editDraftId(app, id), async () => {
    const time = chosen ?? (await readTime(login.accessToken, conversationId, id));
    await apiUpdateScheduledMessage(login.accessToken, conversationId, id, { ...text, ...time });
  });
  if (isSaved) app.do.status.setNotice("Изменения сохранены. Сообщение уйдёт по расписанию.");
  // A message that has gone meanwhile takes its edit along.
  if (openChatId(app) === conversationId) await loadScheduledMessages(app);
}

/** "Отменить" reads like the dialog's own way out. So the words return to the field, and go only after a question. */
export async function cancelScheduledMessage(app: AppRuntime, id: string): Promise<void> {
  const { drafts } = app.do;
  const conversationId = openChatId(app);
  const { queue } = app.slice(schedulePlanner).get();
  const cancelled = queue?.find((message) => message.id === id);
  if (drafts.composerDraftSnapshot() && editedId(app) !== id) {
    const question = { title: "Удалить запланированное сообщение?", confirmLabel: "Удалить", danger: true };
    if (!(await askToConfirm({ ...question, signal: loginSignal(app) }))) return;
  }
  await changeQueue(app, "Не удалось отменить сообщение", async (token, isHere) => {
    await apiDeleteScheduledMessage(token, conversationId, id);
    if (!isHere()) return;
    drafts.endLostEdit(editDraftId(app, id));
    if (cancelled && !drafts.composerDraftSnapshot()) drafts.setComposerText(cancelled.body, cancelled.mentions);
  });
}

/** The form's. Nothing while that does not know the edited message. */
function chosenTime(app: AppRuntime) {
  const { formFor, sendAt, frequency } = app.slice(schedulePlanner).get();
  if (!sendAt || formFor !== editedId(app)) return undefined;
  return { sendAt: new Date(sendAt).toJSON(), frequency, timezone: localTimeZone() };
}

async function readTime(token: string, conversationId: string, id: string) {
  const { messages } = await apiListScheduledMessages(token, conversationId);
  const message = messages?.find((one) => one.id === id);
  if (!message) throw new UnsendableError("Запланированное сообщение уже отправлено или отменено.");
  return { sendAt: message.next_send_at, frequency: message.frequency, timezone: localTimeZone() };
}

function openChatId(app: AppRuntime): string {
  return app.slice(openConversation).get().activeConversationId;
}

function editDraftId(app: AppRuntime, scheduledId: string): string {
  return draftId(openChatId(app), "edit", scheduledEditId(scheduledId));
}

function editedId(app: AppRuntime): string {
  return editedScheduleId(app.slice(composerState).get().composerEditingMessageId);
}

/** One change at a time, so that a double press schedules once. */
async function changeQueue(
  app: AppRuntime,
  failureText: string,
  change: (token: string, isHere: () => boolean) => Promise<void>,
): Promise<void> {
  const planner = app.slice(schedulePlanner);
  const conversationId = openChatId(app);
  const login = currentLogin(app);
  if (!login || planner.get().isChanging) return;
  const isHere = () => login.isCurrent() && openChatId(app) === conversationId;
  planner.set({ isChanging: true, error: "" });
  try {
    await change(login.accessToken, isHere);
    if (isHere()) await loadScheduledMessages(app);
  } catch (error) {
    if (isHere()) planner.set({ error: describeFailure(error, failureText) });
    else if (login.isCurrent()) app.do.status.showFailedAction(error, failureText);
  } finally {
    if (isHere()) planner.set({ isChanging: false });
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
