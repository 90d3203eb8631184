import { createStore } from "zustand/vanilla";
import { downloadBlob } from "../../content/downloads/downloads.ts";
import * as api from "../../core/endpoints/eventRuns.ts";
import { describeFailure } from "../../core/requests/networkErrors.ts";
import { joinTexts, type TextEdit } from "../../frame/forms/joinTexts.ts";
import { typedForms } from "../../frame/forms/useTyped.ts";
import { navigation, type DetailsPanel } from "../../frame/navigation/navigationState.ts";
import type { CompiledWorkflow, EventRecipient, EventRun, RecipientImportResult } from "../../records/eventRun.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin, currentUserId } from "../../session/login.ts";
import { MANUAL_OVERRIDE, workflowOfStoredGraph } from "./eventRunRules.ts";

type LifeAction = "pause" | "resume" | "cancel";
type ImportAction = "import-file" | "import-text";
type NotesAction = "save" | "compile" | "patch";
type RunAction = "recipients-refresh" | `recipient:${string}` | "start" | "export" | "delete";

export interface DeskState {
  readonly run: EventRun | null;
  readonly workflow: CompiledWorkflow | null;
  readonly chosenFile: File | null;
  readonly recipients: readonly EventRecipient[];
  readonly importResult: RecipientImportResult | null;
  /** Whose QR code is shown, for as long as they are in the list. */
  readonly qrRecipientId: string;
  readonly loading: boolean;
  readonly busyAction: "" | NotesAction | ImportAction | RunAction | LifeAction;
  readonly error: string;
}

const ACTION_FAILED = "Не удалось выполнить действие";
const SAVE_FAILED = "Не удалось сохранить заметки";

const NO_RUN = {
  run: null,
  workflow: null,
  chosenFile: null,
  recipients: [],
  importResult: null,
  qrRecipientId: "",
} satisfies Partial<DeskState>;

const LIFE_REQUESTS = { pause: api.apiPauseEventRun, resume: api.apiResumeEventRun, cancel: api.apiCancelEventRun };

/**
 * One event as its organiser works on it, one action at a time. It lives as long as its page, but the typed notes and
 * guests wait for their author.
 */
export class EventRunDesk {
  readonly store = createStore<DeskState>(() => ({
    ...NO_RUN,
    loading: true,
    busyAction: "",
    error: "",
  }));
  /** Of the typed notes, guests and instructions. */
  readonly form: string;
  readonly #app: AppRuntime;
  readonly #panel: DetailsPanel<"event-organizer">;
  readonly #get = this.store.getState;
  readonly #set = this.store.setState;
  /** Rises with every action and quiet read: the answer of an earlier quiet read would undo what they bring. */
  #turn = 0;

  constructor(app: AppRuntime, panel: DetailsPanel<"event-organizer">) {
    this.#app = app;
    this.#panel = panel;
    this.form = `event-run:${panel.conversationId}:${panel.virtualUserId}`;
  }

  async open(): Promise<void> {
    this.#set({ loading: true, error: "" });
    try {
      const run = await this.#readRun();
      const [recipients, workflow] = await Promise.all([
        this.#readRecipients(run),
        api.apiGetEventRunWorkflowGraph(this.#token, run.id).then(workflowOfStoredGraph, (error: unknown) => {
          console.warn("[organiser] no stored workflow", error);
          return null;
        }),
      ]);
      this.#set({ run, recipients, workflow });
    } catch (error) {
      this.#set({ error: failureText(error, "Не удалось открыть мероприятие") });
    } finally {
      this.#set({ loading: false });
    }
  }

  /** Brings the answers that have come meanwhile. It leaves what is being typed alone, and fails in silence. */
  async follow(): Promise<void> {
    const { run, busyAction } = this.#get();
    if (!run || busyAction) return;
    const turn = ++this.#turn;
    const progress = await this.#readProgress(run).catch((error: unknown) =>
      console.warn("[organiser] not read again", error),
    );
    if (progress && turn === this.#turn) this.#set(progress);
  }

  saveNotes() {
    return this.#act("save", SAVE_FAILED, (run) => this.#save(run));
  }

  compile() {
    return this.#act("compile", "Не удалось собрать workflow", async (run) => {
      // The error stays: the graph then shows other notes than the editor does.
      await this.#save(run).catch((error: unknown) => this.#set({ error: failureText(error, SAVE_FAILED) }));
      this.#set({ workflow: await api.apiCompileEventRunWorkflow(this.#token, run.id) });
    });
  }

  applyInstructions(instructions: string) {
    return this.#act("patch", "Не удалось изменить заметки", async (run) => {
      // The assistant edits the stored notes, and its answer replaces the typed ones.
      await this.#save(run);
      const { event_run, notes } = await api.apiPatchEventRunWorkflowNotes(this.#token, run.id, { instructions });
      this.#forget("notes");
      this.#forget("instructions");
      this.#set({ run: { ...event_run, current_notes: notes }, workflow: null });
    });
  }

  importRecipients(source: File | string) {
    const isText = typeof source === "string";
    return this.#act(isText ? "import-text" : "import-file", "Не удалось загрузить список", async ({ id }) => {
      const importResult = await (isText
        ? api.apiUploadEventRunRecipientsCsv(this.#token, id, source)
        : api.apiUploadEventRunRecipientsFile(this.#token, id, source));
      const recipients = importResult.recipients ?? this.#get().recipients;
      this.#set({ importResult, recipients });
      this.#countRecipients(Math.max(importResult.created_count, recipients.length));
      // The errors name rows of the typed list.
      if (isText && !importResult.errors?.length) this.#forget("recipients");
    });
  }

  refreshRecipients() {
    return this.#act("recipients-refresh", "Не удалось обновить участников", async (run) => {
      const progress = await this.#readProgress(run);
      this.#set(progress);
      this.#countRecipients(progress.recipients.length);
    });
  }

  toggleAttendance({ id, attended }: EventRecipient) {
    return this.#act(`recipient:${id}`, "Не удалось обновить участника", async (run) => {
      const before = run.stats?.attended ?? this.#get().recipients.filter((recipient) => recipient.attended).length;
      await this.#changeRecipient(run, id, { attended: !attended });
      this.#setStats({ attended: Math.max(0, before + (attended ? -1 : 1)) });
    });
  }

  assignToMe({ id }: EventRecipient) {
    return this.#act(`recipient:${id}`, "Не удалось привязать участника", (run) =>
      this.#changeRecipient(run, id, {
        provider_user_id: currentUserId(this.#app),
        state: "imported",
        resolution_status: "resolved",
        resolution_error: MANUAL_OVERRIDE,
      }),
    );
  }

  removeRecipient({ id }: EventRecipient) {
    return this.#act(`recipient:${id}`, "Не удалось удалить участника", async (run) => {
      await api.apiDeleteEventRunRecipient(this.#token, run.id, id);
      const recipients = await this.#readRecipients(run);
      this.#set({ recipients });
      this.#countRecipients(recipients.length);
    });
  }

  start() {
    return this.#act("start", ACTION_FAILED, async ({ id }) => {
      this.#set({ run: (await api.apiStartEventRun(this.#token, id, currentUserId(this.#app))).event_run });
    });
  }

  changeCourse(action: LifeAction) {
    return this.#act(action, ACTION_FAILED, async ({ id }) => {
      this.#set({ run: await LIFE_REQUESTS[action](this.#token, id) });
    });
  }

  export() {
    return this.#act("export", "Не удалось выгрузить мероприятие", async ({ id }) => {
      downloadEventRunExport(await api.apiExportEventRun(this.#token, id));
    });
  }

  delete() {
    return this.#act("delete", "Не удалось удалить мероприятие", async ({ id }) => {
      await api.apiDeleteEventRun(this.#token, id, currentUserId(this.#app));
      this.#app.resource(typedForms).forget(this.form);
      this.#set(NO_RUN);
    });
  }

  get #token(): string {
    return currentLogin(this.#app)?.accessToken ?? "";
  }

  get #typedNotes(): TextEdit | undefined {
    return this.#app.resource(typedForms).forms.getState()[this.form]?.notes as TextEdit | undefined;
  }

  #forget(field: "notes" | "instructions" | "recipients"): void {
    this.#app.resource(typedForms).type(this.form, { [field]: undefined });
  }

  get #isPageOpen(): boolean {
    const { detailsPanel: page } = this.#app.slice(navigation).get();
    return page?.type === "event-organizer" && page.conversationId === this.#panel.conversationId;
  }

  async #act(busyAction: DeskState["busyAction"], whatFailed: string, work: (run: EventRun) => Promise<void>) {
    const { run, busyAction: running } = this.#get();
    if (!run || running) return;
    const { account } = this.#app;
    this.#turn++;
    this.#set({ busyAction, error: "" });
    try {
      await work(run);
    } catch (failure) {
      const error = failureText(failure, whatFailed);
      this.#set({ error });
      if (!this.#isPageOpen && this.#app.account === account) this.#app.do.status.setErrorText(error);
    } finally {
      this.#set({ busyAction: "" });
    }
  }

  #readRun(): Promise<EventRun> {
    const { conversationId, spaceId, virtualUserId } = this.#panel;
    const organizer = { space_id: spaceId, virtual_user_id: virtualUserId };
    return api.apiCreateEventRunFromConversation(this.#token, conversationId, organizer);
  }

  async #readRecipients({ id }: EventRun): Promise<EventRecipient[]> {
    return (await api.apiListEventRunRecipients(this.#token, id)).recipients ?? [];
  }

  /** The recipients first: they are refused for a deleted run, while reading the run would create a new one. */
  async #readProgress(run: EventRun) {
    const recipients = await this.#readRecipients(run);
    return { recipients, run: await this.#readRun() };
  }

  /** Only typed notes, with what a colleague has changed since, be it a second ago. */
  async #save(held: EventRun): Promise<void> {
    const edit = this.#typedNotes;
    if (!edit) return;
    const { id, current_notes: stored = "" } = (await this.#readProgress(held)).run;
    const sent = joinTexts(edit, stored, true);
    const run = await api.apiSetEventRunNotes(this.#token, id, sent);
    this.#set({ run: { ...run, current_notes: run.current_notes ?? sent } });
    // Whoever typed on meanwhile goes on with that.
    const { text } = this.#typedNotes ?? edit;
    const notes = text === edit.text ? undefined : { text, base: edit.text };
    this.#app.resource(typedForms).type(this.form, { notes });
  }

  async #changeRecipient(run: EventRun, id: string, change: Partial<EventRecipient>): Promise<void> {
    const changed = await api.apiUpdateEventRunRecipient(this.#token, run.id, id, change);
    this.#set(({ recipients }) => ({ recipients: recipients.map((held) => (held.id === id ? changed : held)) }));
  }

  #countRecipients(count: number): void {
    this.#setStats({ recipients_total: count, recipients_imported: count });
  }

  #setStats(stats: EventRun["stats"]): void {
    this.#set(({ run }) => ({ run: run && { ...run, stats: { ...run.stats, ...stats } } }));
  }
}

/** The page has one error line for all its actions, so the line names the action before the reason. */
function failureText(error: unknown, whatFailed: string): string {
  const reason = describeFailure(error, whatFailed);
  return reason.startsWith(whatFailed) ? reason : `${whatFailed}. ${reason}`;
}

function downloadEventRunExport(exported: { event_run?: EventRun }): void {
  const file = new Blob([JSON.stringify(exported, null, 2)], { type: "application/json" });
  downloadBlob(file, `event-run-${exported.event_run?.id || "event"}.json`);
}
