import {
  apiCancelChatImport,
  apiConfirmChatImport,
  apiGetChatImport,
  apiListChatImports,
  apiRollbackChatImport,
  apiUploadChatImportPreview,
} from "../../core/endpoints/chatImports.ts";
import { fileTooLargeMessage } from "../../conversations/messages/optimisticMessages.ts";
import { ApiRequestError, hasErrorStatus } from "../../core/requests/ApiRequestError.ts";
import { describeFailure } from "../../core/requests/networkErrors.ts";
import { inTransferPlace } from "../../core/requests/transferPlaces.ts";
import { countOf } from "../../look/plural.ts";
import type { TelegramImportJob } from "../../records/chatImport.ts";
import type { AccountScope, AppRuntime } from "../../runtime/runtime.ts";
import { currentLogin, type Login } from "../../session/login.ts";
import { pollTelegramImportJob, updateStaged } from "./pollTelegramImportJob.ts";
import { loadImportPeople } from "./importPeople.ts";
import { DUPLICATES, isUnderWay, mapAuthor, MESSAGES, mapTopic, topicChoice } from "./importRules.ts";
import { chatImports, type ImportTarget, type RollbackDialogState } from "./importState.ts";
import { keepUntilTold, untoldImports, type ImportStep } from "./untoldImports.ts";

export interface ImportHandlers {
  /** Asks for the archive first. */
  startTelegramImport(target: ImportTarget): Promise<void>;
  confirmTelegramImport(): Promise<void>;
  /** With `removesEmptyChats`, the chats that only this import has made go too. */
  rollbackCurrentTelegramImport(removesEmptyChats: boolean): Promise<void>;
  /** Closes the window. An import that has not begun is given up; one that runs goes on. */
  cancelTelegramImport(): Promise<void>;
  listRollbackableTelegramImports(conversationId: string): Promise<void>;
  rollbackTelegramImportJob(jobId: string): Promise<void>;
  /** After a start: tells how those ended that ran as the page was left. */
  followEarlierImports(): Promise<void>;
}

declare module "../../runtime/runtime.ts" {
  interface Handlers {
    imports: ImportHandlers;
  }
}

const ARCHIVES = ".zip,application/zip,application/x-zip-compressed";
const FAILURES: Record<ImportStep, string> = {
  import: "Не удалось импортировать историю Telegram",
  rollback: "Не удалось откатить импорт Telegram",
};

export function createImportHandlers(app: AppRuntime): ImportHandlers {
  const { status } = app.do;
  const windows = app.slice(chatImports);

  /** One step of the job in the window. Its failure stays there with what was chosen. */
  async function runStep(failureText: string, step: (login: Login, job: TelegramImportJob) => Promise<void>) {
    const login = currentLogin(app);
    const { account } = app;
    const { staged } = windows.get();
    if (!login || !staged?.job || staged.busy) return;
    const { job } = staged;
    updateStaged(app, job.id, { busy: true, error: "" });
    try {
      await step(login, job);
    } catch (error) {
      updateStaged(app, job.id, { busy: false, error: describeFailure(error, failureText) });
      if (windows.get().staged?.job?.id !== job.id) tellFailure(account, error, failureText);
    }
  }

  /** With its window closed, nothing else would say so. The same person may have signed in anew meanwhile. */
  function tellFailure(account: AccountScope | null, error: unknown, failureText: string) {
    if (app.account === account && currentLogin(app)) status.showFailedAction(error, failureText);
  }

  async function runToEnd(
    step: ImportStep,
    token: string,
    job: TelegramImportJob,
    begin: () => Promise<TelegramImportJob>,
  ) {
    await keepUntilTold(app, job.id, step, async () => {
      const begun = await askOnce(token, job, begin);
      updateStaged(app, job.id, { job: begun, busy: false });
      noteEnd(step, await pollTelegramImportJob(app, job.id, begun));
    });
  }

  /** A step that got no answer may have been done. It is not asked for again: the job itself tells. */
  async function askOnce(token: string, job: TelegramImportJob, request: () => Promise<TelegramImportJob>) {
    try {
      return await request();
    } catch (error) {
      if (error instanceof ApiRequestError && error.status < 500) throw error;
      const now = await apiGetChatImport(token, job.id).catch(() => job);
      if (now.status === job.status && !isUnderWay(now)) throw error;
      return now;
    }
  }

  /** Throws when the step has failed. One that never began, or was taken back elsewhere, has no end to tell. */
  function noteEnd(step: ImportStep, { status: outcome, counts, errors }: TelegramImportJob) {
    if (step === "rollback") {
      if (outcome !== "rolled_back") throw new Error(errors?.[0] || FAILURES.rollback);
      status.setNotice(`Импорт Telegram откачен: скрыто ${countOf(counts.rolled_back_messages, MESSAGES)}.`);
    } else if (outcome === "failed") {
      throw new Error(errors?.[0] || "Импорт Telegram не выполнен");
    } else if (outcome === "completed") {
      const added = countOf(counts.imported_messages + counts.restored_messages, ["новое", "новых", "новых"]);
      status.setNotice(`Импорт Telegram завершен: ${added}, ${countOf(counts.duplicate_messages, DUPLICATES)}.`);
    }
  }

  return {
    async startTelegramImport(target) {
      const file = await chooseArchive();
      const { account } = app;
      const login = currentLogin(app);
      if (!file || !login) return;
      status.setErrorText("");
      status.setNotice("");
      const staged = {
        target,
        fileName: file.name,
        fileSize: file.size,
        job: null,
        authors: [],
        topics: [],
        people: [],
        busy: true,
        error: "",
      };
      windows.set({ staged });
      try {
        const people = await loadImportPeople(app, login.accessToken, target);
        const place =
          target.kind === "forum"
            ? { targetSpaceId: target.spaceId, targetSpaceFolderId: target.folderId }
            : { targetConversationId: target.conversationId };
        const signal = account?.signal;
        const upload = () => apiUploadChatImportPreview(login.accessToken, { file, ...place }, signal);
        const job = await inTransferPlace(upload, signal);
        if (windows.get().staged !== staged) return;
        const { authors = [], topics = [] } = job;
        windows.set({ staged: { ...staged, job, authors, topics, people, busy: false } });
      } catch (error) {
        if (windows.get().staged !== staged) return;
        const text = telegramArchiveTooLargeMessage(error) || describeFailure(error, FAILURES.import);
        windows.set({ staged: { ...staged, busy: false, error: text } });
      }
    },

    confirmTelegramImport: () =>
      runStep(FAILURES.import, async ({ accessToken }, job) => {
        const { authors = [], topics = [] } = windows.get().staged ?? {};
        const mappings = {
          authors: authors.map((author) => mapAuthor(author, author.mapped_user_id ?? "")),
          topics: topics.map((topic) => mapTopic(topic, topicChoice(topic))),
        };
        await runToEnd("import", accessToken, job, () => apiConfirmChatImport(accessToken, job.id, mappings));
      }),

    rollbackCurrentTelegramImport: (removesEmptyChats) =>
      runStep(FAILURES.rollback, async ({ accessToken }, job) => {
        const options = { cleanupEmptyImportChats: removesEmptyChats };
        await runToEnd("rollback", accessToken, job, () => apiRollbackChatImport(accessToken, job.id, options));
      }),

    async cancelTelegramImport() {
      const { staged } = windows.get();
      if (staged?.busy) return;
      if (staged?.job?.status !== "preview" || !currentLogin(app)) return windows.set({ staged: null });
      await runStep("Не удалось отменить импорт Telegram", async ({ accessToken }, { id }) => {
        await apiCancelChatImport(accessToken, id);
        if (windows.get().staged?.job?.id === id) windows.set({ staged: null });
      });
    },

    async listRollbackableTelegramImports(conversationId) {
      const login = currentLogin(app);
      if (!login) return;
      try {
        const { imports: jobs = [] } = await apiListChatImports(login.accessToken, conversationId);
        if (!login.isCurrent()) return;
        if (jobs.length === 0) {
          return status.setNotice("Нет импортов Telegram, которые можно откатить за последние 5 дней.");
        }
        windows.set({ rollback: { conversationId, jobs, busyJobId: "", error: "" } });
      } catch (error) {
        if (login.isCurrent()) status.showFailedAction(error, "Не удалось получить импорты Telegram");
      }
    },

    async rollbackTelegramImportJob(jobId) {
      const login = currentLogin(app);
      const held = windows.get().rollback;
      const job = held?.jobs.find(({ id }) => id === jobId);
      if (!login || !held || !job || held.busyJobId) return;
      const { accessToken } = login;
      const { account } = app;
      const rollback = { ...held, busyJobId: jobId, error: "" };
      windows.set({ rollback });
      const settle = (change: Partial<RollbackDialogState> | null) => {
        const isShown = windows.get().rollback === rollback;
        if (isShown) windows.set({ rollback: change && { ...rollback, busyJobId: "", ...change } });
        return isShown;
      };
      try {
        await runToEnd("rollback", accessToken, job, () => apiRollbackChatImport(accessToken, jobId));
        const jobs = held.jobs.filter((other) => other !== job);
        settle(jobs.length > 0 ? { jobs } : null);
      } catch (error) {
        const isShown = settle({ error: describeFailure(error, FAILURES.rollback) });
        if (!isShown) tellFailure(account, error, FAILURES.rollback);
      }
    },

    async followEarlierImports() {
      const { account } = app;
      const followed = Array.from(untoldImports(app), ([id, step]) =>
        keepUntilTold(app, id, step, async () => noteEnd(step, await pollTelegramImportJob(app, id))).catch(
          (error: unknown) => tellFailure(account, error, FAILURES[step]),
        ),
      );
      await Promise.all(followed);
    },
  };
}

/** Empty for any other failure. */
export function telegramArchiveTooLargeMessage(error: unknown): string {
  const lead = "Архив экспорта Telegram слишком большой.";
  if (hasErrorStatus(error, 413)) {
    return `${lead} Импорт поддерживает ZIP до 2 ГБ; экспортируйте историю без тяжёлых медиа или разбейте импорт на меньшие архивы.`;
  }
  return fileTooLargeMessage(error).replace(/^[^.]*\./, lead);
}

/** Undefined when the user has thought better of it. */
function chooseArchive(): Promise<File | undefined> {
  const input = Object.assign(document.createElement("input"), { type: "file", accept: ARCHIVES });
  return new Promise((resolve) => {
    input.addEventListener("change", () => resolve(input.files?.[0]));
    input.addEventListener("cancel", () => resolve(undefined));
    input.click();
  });
}
