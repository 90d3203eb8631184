import { expect, test, vi } from "vitest";
import { sampleArchives } from "../../../platform/messenger/resources/imports/sampleArchives.ts";
import { CHATS, PEOPLE } from "../../../platform/messenger/sample/facts.ts";
import { startClient, startServer, until } from "../../conversations/testing/runningClient.ts";
import { apiUploadChatImportPreview } from "../../core/endpoints/chatImports.ts";
import { ApiRequestError } from "../../core/requests/ApiRequestError.ts";
import { statusLine } from "../../frame/status/statusLine.ts";
import { currentLogin, isConnected } from "../../session/login.ts";
import { telegramArchiveTooLargeMessage } from "./importHandlers.ts";
import { importsFeature } from "./feature.ts";
import { untoldImports } from "./untoldImports.ts";
import { formatByteSize } from "./importRules.ts";
import { chatImports } from "./importState.ts";

const CONFIRM = "POST /v1/imports/telegram/:id/confirm";
const POLL = "GET /v1/imports/telegram/:id";

/** Signed in, with an archive analysed and its window open. */
async function withPreview() {
  const { server } = await startServer();
  const client = await startClient(server);
  const { app } = client;
  app.add({ handlers: importsFeature.handlers });
  const conversationId = CHATS.launch.id;
  const bytes = new Uint8Array(sampleArchives()["chat-export.zip"]);
  const job = await apiUploadChatImportPreview(currentLogin(app)?.accessToken ?? "", {
    file: new File([bytes], "a.zip"),
    targetConversationId: conversationId,
  });
  const { authors = [], topics = [] } = job;
  const window = { fileName: "a.zip", fileSize: 1, people: [], busy: false, error: "" };
  app.slice(chatImports).set({
    staged: { ...window, target: { kind: "conversation", conversationId }, job, authors, topics },
  });
  return {
    ...client,
    server,
    staged: () => app.slice(chatImports).get().staged,
    notice: () => app.slice(statusLine).get().notice?.text,
  };
}

test("an import whose start got no answer is found running, and is not started again", async () => {
  const { app, server, notice, staged } = await withPreview();
  server.faults.drop(CONFIRM, { lose: "answer" });
  await Promise.all([app.do.imports.confirmTelegramImport(), app.do.imports.confirmTelegramImport()]);
  expect(server.requests(CONFIRM)).toHaveLength(1);
  expect(notice()).toBe("Импорт Telegram завершен: 8 новых, 0 дублей.");
  expect(staged()?.job?.status).toBe("completed");
});

test("a running import is never called finished: its window closes, polls may fail, and its end is told", async () => {
  const { app, server, notice, staged } = await withPreview();
  const running = server.faults.prepare(POLL, { ...staged()?.job, status: "running" });
  const importing = app.do.imports.confirmTelegramImport();
  await until(() => staged()?.job?.status === "running");
  expect(staged()?.busy).toBe(false);
  await app.do.imports.cancelTelegramImport();
  expect(staged()).toBeNull();
  expect(server.requests("POST /v1/imports/telegram/:id/cancel")).toHaveLength(0);
  await until(() => server.requests(POLL).length >= 2);
  expect(notice()).toBeUndefined();
  running.remove();
  server.faults.drop(POLL, { times: 1 });
  await importing;
  expect(notice()).toContain("завершен: 8 новых");
});

test("whoever comes back hears the end of an import once; another account does not", async () => {
  const { app, server, notice, staged } = await withPreview();
  const running = server.faults.prepare(POLL, { ...staged()?.job, status: "running" });
  void app.do.imports.confirmTelegramImport();
  await until(() => server.requests(POLL).length > 0);
  const open = async (personId?: string) => {
    const { app: opened } = await startClient(server, { personId });
    opened.add(importsFeature);
    return { opened, heard: () => opened.slice(statusLine).get().notice?.text };
  };
  app.stop();
  app.endAccount();
  const stranger = await open(PEOPLE.marina.id);
  const restarted = await open();
  const tell = vi.spyOn(restarted.opened.do.status, "setNotice");
  // An import takes longer than many a connection.
  server.sockets.cut();
  await until(() => !isConnected(restarted.opened));
  await until(() => isConnected(restarted.opened));
  running.remove();
  await until(restarted.heard);
  expect(restarted.heard()).toContain("завершен: 8");
  expect([notice(), stranger.heard()]).toEqual([undefined, undefined]);
  await until(() => untoldImports(restarted.opened).size === 0);
  // A second one that asks would have heard by then.
  await new Promise((resolve) => setTimeout(resolve, 2000));
  expect(tell).toHaveBeenCalledTimes(1);
});

test("giving up a preview cancels it on the server; a refusal keeps the window and says why", async () => {
  const { app, server, staged } = await withPreview();
  server.faults.refuse("POST /v1/imports/telegram/:id/cancel", { status: 409, message: "Импорт занят.", times: 1 });
  await app.do.imports.cancelTelegramImport();
  expect(staged()).toMatchObject({ busy: false, error: "Импорт занят." });
  const id = staged()?.job?.id;
  await app.do.imports.cancelTelegramImport();
  expect(staged()).toBeNull();
  expect(await server.request(PEOPLE.pavel.id, `GET /v1/imports/telegram/${id}`)).toMatchObject({ status: "canceled" });
});

test("a rollback that fails is never called done, and is told also when its window has been closed", async () => {
  const { app, server, notice, staged } = await withPreview();
  const job = staged()?.job;
  if (!job) throw new Error("The preview has no job");
  const windows = app.slice(chatImports);
  const ROLLBACK = "POST /v1/imports/telegram/:id/rollback";
  const ended = server.faults.prepare(ROLLBACK, { ...job, status: "completed", errors: ["Чат занят."] });
  const rollback = { conversationId: CHATS.launch.id, jobs: [job], busyJobId: "", error: "" };
  windows.set({ rollback });
  await app.do.imports.rollbackTelegramImportJob(job.id);
  expect(windows.get().rollback).toMatchObject({ jobs: [job], busyJobId: "", error: "Чат занят." });

  ended.remove();
  const held = server.faults.hold(ROLLBACK);
  const rollingBack = app.do.imports.rollbackTelegramImportJob(job.id);
  const request = await held.next();
  windows.set({ rollback: null });
  request.release();
  await rollingBack;
  expect(windows.get().rollback).toBeNull();
  expect(app.slice(statusLine).get().errorText).toContain("Откатить можно импорт");
  expect(notice()).toBeUndefined();
});

test("sizes and archives that are too large are named as such", () => {
  expect([0, 900, 1536, 10_240, 3 * 1024 ** 4].map(formatByteSize)).toEqual([
    "0 Б",
    "900 Б",
    "1.5 КБ",
    "10 КБ",
    "3072 ГБ",
  ]);
  expect(telegramArchiveTooLargeMessage(new ApiRequestError(413, "", ""))).toContain("ZIP до 2 ГБ");
  expect(telegramArchiveTooLargeMessage(new Error("Payload Too Large"))).toBe(
    "Архив экспорта Telegram слишком большой. Выберите файл поменьше и попробуйте снова.",
  );
  expect(telegramArchiveTooLargeMessage(new Error("Нет связи"))).toBe("");
});
