import { correctionId, draftId, draftOf, isUntouchedEdit } from "../../conversations/drafts/composerDraft.ts";
import { composerContent, composerState } from "../../conversations/drafts/composerState.ts";
import { booksOf } from "../../conversations/drafts/draftBinding.ts";
import { draftStore } from "../../conversations/drafts/draftStore.ts";
import { joinDrafts } from "../../conversations/drafts/joinDrafts.ts";
import { openConversation } from "../../conversations/history/openConversation.ts";
import { outbox } from "../../conversations/sending/outbox.ts";
import { saveCorrection } from "../../conversations/sending/saveEdit.ts";
import {
  apiCreateScheduledMessage,
  apiDeleteScheduledMessage,
  apiListScheduledMessages,
  apiUpdateScheduledMessage,
  type ScheduledMessageInput,
} from "../../core/endpoints/scheduledMessages.ts";
import type { ComposerSnapshot } from "../../core/messageText/composerSnapshot.ts";
import { hasErrorStatus } from "../../core/requests/ApiRequestError.ts";
import { describeFailure } from "../../core/requests/networkErrors.ts";
import { UnsendableError } from "../../core/requests/UnsendableError.ts";
import type { ScheduledMessage, ScheduleFrequency } from "../../records/scheduledMessage.ts";
import { type AppRuntime, defineResource } from "../../runtime/runtime.ts";
import { defineSlice } from "../../runtime/slice.ts";
import { currentLogin } from "../../session/login.ts";
import { schedule } from "../composerArea/commands/schedule.ts";
import { composerView } from "../composerArea/composerView.ts";
import { editedScheduleId, scheduledEditId } from "./scheduledEdit.ts";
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
  /** Whose time the form holds; empty for a new message. */
  formFor: "",
  /** Empty as long as the time of an edited message is not known. */
  sendAt: "",
  frequency: "once" as ScheduleFrequency,
  /** What the form was filled with. As long as it holds that, nobody has chosen a time in it. */
  filledWith: "",
});

type SchedulePlanner = ReturnType<typeof blankPlanner>;

/** The queue of the open chat, and the form's time. The text is the composer's, where a scheduled one is edited too. */
export const schedulePlanner = defineSlice("schedulePlanner", "account", blankPlanner);

/** Counts the chats that were opened. Choosing the open one again, on the way back to it, begins no visit. */
const visits = defineResource("scheduleVisits", "account", (app) => {
  const counted = { count: 0 };
  const stop = app.slice(openConversation).store.subscribe((now, before) => {
    if (now.activeConversationId !== before.activeConversationId) counted.count++;
  });
  app.account?.signal.addEventListener("abort", stop);
  return counted;
});

export function localTimeZone(): string {
  return Intl.DateTimeFormat().resolvedOptions().timeZone || "UTC";
}

export function scheduleBlockReason(app: AppRuntime): string {
  const { composerFiles, composerSticker } = app.slice(composerState).get();
  return composerFiles.length > 0 || composerSticker ? "Пока можно планировать только текстовые сообщения." : "";
}

/** What the form held when its chat was left. */
const formsAside = defineResource("scheduleFormsAside", "account", () => new Map<string, Partial<SchedulePlanner>>());

/** Of an earlier visit, the chosen time alone is left: whoever looks elsewhere first would send at another one. */
export function openSchedulePlanner(app: AppRuntime, conversationId: string): void {
  const planner = app.slice(schedulePlanner);
  const held = planner.get();
  const visit = `${conversationId} ${app.resource(visits).count}`;
  if (held.visit === visit) planner.set({ error: "" });
  else {
    const aside = app.resource(formsAside);
    const { formFor, sendAt, frequency, filledWith } = held;
    aside.set(held.conversationId, { formFor, sendAt, frequency, filledWith });
    planner.set({ ...blankPlanner(), ...aside.get(conversationId), visit, conversationId });
  }
  fillScheduleForm(app);
}

/** What the user has chosen stays, until its time has passed or the composer holds another message. */
function fillScheduleForm(app: AppRuntime): void {
  const planner = app.slice(schedulePlanner);
  const { formFor: held, sendAt, frequency: chosen, filledWith, queue } = planner.get();
  const formFor = editedId(app);
  // Another device may have moved the message that is edited.
  const isOwn = !formFor || filledWith !== sendAt + chosen;
  if (formFor === held && isOwn && Date.parse(sendAt) > Date.now()) return;
  const edited = queue?.find(({ id }) => id === formFor);
  const frequency = edited?.frequency ?? "once";
  const time = new Date(formFor ? (edited?.next_send_at ?? NaN) : Date.now() + HOUR_MS);
  const value = Number.isNaN(time.getTime()) ? "" : toDateTimeLocalValue(time);
  planner.set({ formFor, frequency, sendAt: value, filledWith: value + frequency });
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
    const edited = editedId(app);
    if (edited && !queue.some(({ id }) => id === edited)) {
      app.do.status.setErrorText("");
      const rest = endScheduleEdit(app) ? " Ваш текст остался в поле ввода." : "";
      app.do.status.setNotice(`Запланированное сообщение уже отправлено или отменено.${rest}`);
    }
    planner.set({ queue });
    fillScheduleForm(app);
  } catch (error) {
    if (isWanted())
      planner.set({ loadError: describeFailure(error, "Не удалось загрузить запланированные сообщения") });
  }
}

/** The chat's draft waits below the edit, and comes back with its end. */
export function startScheduleEdit(app: AppRuntime, { id, body, mentions = [] }: ScheduledMessage): void {
  const { conversationId } = app.slice(schedulePlanner).get();
  const { drafts } = app.do;
  const editId = scheduledEditId(id);
  if (editedId(app) === id) return;
  const correction = correctionId(conversationId, editId);
  if (!app.resource(draftStore).getConversation(correction)) {
    const fields = { mode: "edit", editingMessageId: editId, editedBody: body } as const;
    void drafts.replaceDraft(correction, draftOf({ body, mentions }, fields));
  }
  drafts.resumeCorrection(conversationId, editId);
}

/** Tells whether the message is on the server as the composer and the form have it. */
export async function saveScheduledMessage(app: AppRuntime): Promise<boolean> {
  const planner = app.slice(schedulePlanner);
  const { conversationId, isInDoubt } = planner.get();
  const editingId = editedId(app);
  const text = trimmed(app.resource(composerContent).snapshot);
  const time = chosenTime(planner.get(), editingId);
  if (!text.body || !time || scheduleBlockReason(app)) return false;
  const input = { ...text, ...time };
  const isUntouched = app.do.drafts.watchComposer(conversationId);
  const { failedRequestId, correctedRequestId = "" } = app.resource(draftStore).getConversation(conversationId) ?? {};

  return changeQueue(app, "Не удалось сохранить запланированное сообщение", async (token, isSameVisit) => {
    // The server knows no request ids here, so only the queue tells whether a try without an answer has worked.
    const hasArrived = () => isQueued(token, conversationId, input);
    if (editingId) await apiUpdateScheduledMessage(token, conversationId, editingId, input);
    else if (!isInDoubt || !(await hasArrived())) {
      await apiCreateScheduledMessage(token, conversationId, input).catch(async (error: unknown) => {
        if (isSameVisit()) planner.set({ isInDoubt: true });
        if (!(await hasArrived().catch(() => false))) throw error;
      });
    }
    // The server had refused to send it at once.
    const refused = editingId ? undefined : app.resource(outbox).get(failedRequestId ?? correctedRequestId)?.message;
    if (refused?.delivery_status === "failed") app.do.messages.removeMessageLocally(refused.id, conversationId);
    // By now the composer may hold new words, or the draft of another chat.
    const draft = draftId(conversationId, editingId ? "edit" : "compose");
    if (isUntouched()) void app.do.drafts.replaceDraft(draft, null);
    app.resource(formsAside).delete(conversationId);
    if (!isSameVisit() || editedId(app)) return;
    planner.set({ sendAt: "" });
    fillScheduleForm(app);
  });
}

/** Enter in the composer saves an edit, at the time that the message has, and leaves the field to what comes next. */
export async function saveScheduleEdit(app: AppRuntime): Promise<void> {
  const { composerDraftConversationId: conversationId, composerEditingMessageId } = app.slice(composerState).get();
  const login = currentLogin(app);
  if (!login || booksOf(app, conversationId).claimsEnter?.()) return;
  app.do.status.setErrorText("");
  openSchedulePlanner(app, conversationId);
  const form = app.slice(schedulePlanner).get();
  const id = editedId(app);
  const text = trimmed(app.resource(composerContent).snapshot);
  if (!text.body || scheduleBlockReason(app)) return;
  const isSaved = await saveCorrection(app, conversationId, composerEditingMessageId, async () => {
    const queue = form.queue ?? (await apiListScheduledMessages(login.accessToken, conversationId)).messages ?? [];
    const time = chosenTime({ ...form, queue }, id);
    if (!time) throw new UnsendableError("Запланированное сообщение уже отправлено или отменено.");
    await apiUpdateScheduledMessage(login.accessToken, conversationId, id, { ...text, ...time });
  });
  if (isSaved) app.do.status.setNotice("Изменения сохранены. Сообщение уйдёт по расписанию.");
  // A message that has gone meanwhile takes its edit along.
  if (app.slice(schedulePlanner).get().visit === form.visit) await loadScheduledMessages(app);
}

export async function cancelScheduledMessage(app: AppRuntime, id: string): Promise<void> {
  const { conversationId } = app.slice(schedulePlanner).get();
  await changeQueue(app, "Не удалось отменить сообщение", async (token, isSameVisit) => {
    await apiDeleteScheduledMessage(token, conversationId, id);
    if (isSameVisit() && editedId(app) === id) endScheduleEdit(app);
  });
}

/** Its message is gone. What was changed in it joins the chat's draft; tells whether there is such a text. */
function endScheduleEdit(app: AppRuntime): boolean {
  const { drafts } = app.do;
  const { conversationId } = app.slice(schedulePlanner).get();
  const edit = drafts.composerDraftSnapshot();
  const isChanged = edit !== null && !isUntouchedEdit(edit);
  if (isChanged) {
    const held = app.resource(draftStore).getConversation(conversationId);
    void drafts.replaceDraft(conversationId, joinDrafts(held, edit));
  }
  void drafts.replaceDraft(draftId(conversationId, "edit"), null);
  return isChanged;
}

/** Nothing while the form has no time and the edited message is not known. */
function chosenTime({ sendAt, frequency, queue }: ReturnType<typeof blankPlanner>, editingId: string) {
  const timezone = localTimeZone();
  const edited = queue?.find(({ id }) => id === editingId);
  // The form knows no seconds.
  const isKept = edited && (!sendAt || sendAt === toDateTimeLocalValue(new Date(edited.next_send_at)));
  if (isKept) return { sendAt: edited.next_send_at, frequency: sendAt ? frequency : edited.frequency, timezone };
  return sendAt ? { sendAt: new Date(sendAt).toJSON(), frequency, timezone } : undefined;
}

/** Empty also when the composer has gone on to another chat. */
function editedId(app: AppRuntime): string {
  const { composerDraftConversationId, composerEditingMessageId } = app.slice(composerState).get();
  const isOfPlanner = composerDraftConversationId === app.slice(schedulePlanner).get().conversationId;
  return isOfPlanner ? editedScheduleId(composerEditingMessageId) : "";
}

/** One change at a time, so that a double press schedules once. */
async function changeQueue(
  app: AppRuntime,
  failureText: string,
  change: (token: string, isSameVisit: () => boolean) => Promise<void>,
): Promise<boolean> {
  const planner = app.slice(schedulePlanner);
  const { visit, isChanging } = planner.get();
  const { account } = app;
  const login = currentLogin(app);
  if (!login || isChanging) return false;
  const isSameVisit = () => app.account === account && planner.get().visit === visit;
  planner.set({ isChanging: true, error: "" });
  try {
    await change(login.accessToken, isSameVisit);
    if (isSameVisit()) await loadScheduledMessages(app);
    return true;
  } catch (error) {
    // It has gone out or was cancelled meanwhile, which the queue tells better.
    if (isSameVisit() && hasErrorStatus(error, 404)) await loadScheduledMessages(app);
    else if (isSameVisit() && app.slice(composerView).get().openPanel === schedule.id)
      planner.set({ error: describeFailure(error, failureText) });
    else if (login.isCurrent()) app.do.status.showFailedAction(error, failureText);
    return false;
  } finally {
    if (isSameVisit()) planner.set({ isChanging: false });
  }
}

/** Waits for the change that is on its way. Tells whether it was made, and its chat is still the open one. */
export function queueChanged(app: AppRuntime): Promise<boolean> {
  const { store } = app.slice(schedulePlanner);
  const { visit } = store.getState();
  return new Promise((resolve) => {
    const stop = store.subscribe((now) => {
      if (now.isChanging) return;
      stop();
      resolve(now.visit === visit && !now.error);
    });
  });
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
    mentions: shifted(mentions, -cut),
  };
}

function shifted(mentions: ComposerSnapshot["mentions"], by: number) {
  return mentions.map((mention) => ({ ...mention, start: mention.start + by, end: mention.end + by }));
}
