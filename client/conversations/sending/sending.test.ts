import { describe, expect, test, vi } from "vitest";
import { SAMPLE_GIF } from "../../../platform/messenger/resources/attachments/sampleMedia.ts";
import { CHATS, PEOPLE } from "../../../platform/messenger/sample/facts.ts";
import { ensureFileEditMeta, editMetaOf, type PendingImageEdit } from "../../core/media/fileEditMeta.ts";
import { statusLine } from "../../frame/status/statusLine.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { isSignedIn } from "../../session/sessionState.ts";
import { deferredWrites } from "../deferredWrite.ts";
import { draftId } from "../drafts/composerDraft.ts";
import { composerState, composerText } from "../drafts/composerState.ts";
import { findOpenMessage } from "../history/openConversation.ts";
import { conversationList } from "../list/conversationList.ts";
import { startClient, until, withGroup } from "../testing/runningClient.ts";
import { countUnsent } from "./countUnsent.ts";
import { failedSends } from "./outbox.ts";
import type { Outgoing } from "./outgoing.ts";

const { pavel } = PEOPLE;
const SEND = "POST /v1/conversations/:id/messages";
const EDIT = "PATCH /v1/conversations/:id/messages/:message";

const textIn = (app: AppRuntime) => composerText(app).body;
const composerOf = (app: AppRuntime) => app.slice(composerState).get();
const type = (app: AppRuntime, body: string) => app.do.drafts.applyComposerSnapshot({ body, mentions: [] });
const file = (name: string, type = "text/plain") => new File([`внутри ${name}`], name, { type });

/** Pavel in an open group whose last message is his own. */
async function writing() {
  const client = await withGroup(1);
  const own = client.server.post(pavel.id, client.id, "Опечатко");
  await client.openChat(client.id);
  return {
    ...client,
    own,
    statuses: () => client.open().openWindow.messages.map(({ delivery_status }) => delivery_status),
    posted: () => client.server.messages(client.id).slice(2),
    /** Nothing is flushed, as when the page dies. */
    async restart() {
      client.app.stop();
      const restarted = await startClient(client.server, { drafts: client.drafts });
      await restarted.openChat(client.id);
      return restarted;
    },
  };
}

describe("an unsent message", () => {
  const gif = { ...SAMPLE_GIF, preview_url: "/cat.png" };
  const poll = { question: "Когда?", options: ["Сегодня", "Завтра"], anonymous: true };
  test.each<[Outgoing, object]>([
    [{ kind: "text", body: "Слова" }, { body: "Слова" }],
    [{ kind: "sticker", sticker: { id: "s1" } }, { sticker_id: "s1" }],
    [
      { kind: "gif", gif },
      { gif_url: gif.url, gif_preview_url: gif.preview_url },
    ],
    [
      { kind: "poll", poll },
      { poll, body: "" },
    ],
    [{ kind: "text", body: "Смета", files: [file("а.txt"), file("б.txt")] }, { body: "Смета" }],
    [{ kind: "voice", file: file("голос.webm", "audio/webm"), durationMs: 1500 }, { voice_duration_ms: "1500" }],
  ])("outlives its page and goes out again as the same request: %o", async (outgoing, fields) => {
    const { app, server, id, restart } = await writing();
    const outage = server.faults.drop(SEND);
    await app.do.sending.sendMessage(id, outgoing);
    const restarted = await restart();
    const copy = restarted.open().openWindow.messages.at(-1);
    expect(copy?.delivery_status).toBe("failed");
    expect(restarted.app.slice(failedSends).get().latest[id]?.id).toBe(copy?.id);

    outage.remove();
    await restarted.app.do.sending.resendFailedMessage(copy?.id ?? "");
    expect(server.requests(SEND).at(-1)?.body).toMatchObject({ ...fields, client_request_id: copy?.client_request_id });
    const names = (copy?.attachments ?? []).map(({ filename }) => filename);
    expect((server.messages(id).at(-1)?.attachments ?? []).map(({ name }) => name)).toEqual(names);
  });

  test("is taken neither by 60 other chats nor by another tab, but by the sign-out", async () => {
    const { app, server, id, stored, openChat, bodies, send } = await writing();
    const otherTab = await startClient(server);
    server.faults.drop(SEND);
    await send("Из первой вкладки");
    await otherTab.openChat(id);
    await otherTab.send("Из второй вкладки");
    for (let index = 0; index < 61; index++) {
      const chat = server.createGroup({ title: `Чат ${index}`, memberIds: [pavel.id] });
      await openChat(chat.id);
    }
    for (const tab of [app, otherTab.app]) tab.resource(deferredWrites).flush();
    await openChat(id);
    expect(bodies()).toContain("Из первой вкладки");

    const restarted = await startClient(server);
    await restarted.openChat(id);
    expect(restarted.bodies().slice(2)).toEqual(["Из первой вкладки", "Из второй вкладки"]);
    await restarted.app.do.session.signOut();
    expect([...stored.values()].join()).not.toContain("вкладки");
  });

  test("leaves the device with a session that the server ends, as drafts do", async () => {
    const { app, server, stored, drafts, send } = await writing();
    server.faults.drop(SEND);
    await send("Тайна");
    type(app, "Тайна");
    await app.do.drafts.saveComposerDraftNow();
    server.revokeSessions(pavel.id);
    await until(async () => !isSignedIn(app) && (await drafts.loadUserDrafts(pavel.id)).length === 0);
    expect([...stored.values()].join()).not.toContain("Тайна");
  });

  test("is no draft any more in another tab that has read it from the device", async () => {
    const { server, id, stored, send, drafts, app } = await writing();
    type(app, "Один раз");
    await app.do.drafts.saveComposerDraftNow();
    const otherTab = await startClient(server, { drafts });
    await otherTab.openChat(id);
    expect(textIn(otherTab.app)).toBe("Один раз");
    const sending = server.faults.hold(SEND, { times: 1 });
    const sent = send("Один раз, и дописано здесь");
    const request = await sending.next();
    const [key, newValue] = [...stored].find(([name]) => name.includes("unsent")) ?? [];
    request.release();
    await sent;
    // The other tab was asleep.
    window.dispatchEvent(Object.assign(new Event("storage"), { key, newValue }));
    expect(textIn(otherTab.app)).toBe("");
  });

  test("leaves a longer text on the device that is written in another tab", async () => {
    const { app, server, id, stored, drafts } = await writing();
    const otherTab = await startClient(server, { drafts });
    await otherTab.openChat(id);
    type(app, "Длинный ответ");
    await app.do.drafts.saveComposerDraftNow();
    server.faults.drop(SEND);
    await otherTab.send("Ок");
    const [key, newValue = ""] = [...stored].find(([name]) => name.includes("unsent")) ?? [];
    const event = { key, newValue: newValue.replace("failed", "pending") };
    window.dispatchEvent(Object.assign(new Event("storage"), event));
    await app.do.drafts.saveComposerDraftNow();
    expect((await drafts.loadUserDrafts(pavel.id)).map(({ draft }) => draft.body)).toEqual(["Длинный ответ"]);
  });

  test("is counted before a sign-out with what is half written, but not in a chat that is gone", async () => {
    const { app, server, id, send } = await writing();
    server.faults.drop(SEND);
    await send("Не дошло");
    type(app, "Недописано");
    expect(countUnsent(app)).toEqual(["1 сообщение", "1 черновик"]);
    app.do.opening.removeConversationLocally(id);
    expect(countUnsent(app)).toEqual([]);
    app.slice(conversationList).set({ listLoaded: false });
    expect(countUnsent(app)).toEqual(["1 сообщение", "1 черновик"]);
  });

  test("makes room in a full storage, and says so when there is none", async () => {
    const { app, server, stored, send } = await writing();
    app.resource(deferredWrites).flush();
    server.faults.drop(SEND);
    const limit = stored.size;
    vi.spyOn(localStorage, "setItem").mockImplementation((key, value) => {
      if (stored.size >= limit) throw new DOMException("Full", "QuotaExceededError");
      stored.set(key, value);
    });
    await send("Первое");
    expect([[...stored.values()].join().includes("Первое"), composerOf(app).draftStorageWarning]).toEqual([true, ""]);
    await send("Второе");
    expect(composerOf(app).draftStorageWarning).toMatch(/нет места/);
  });

  test("that the user has deleted neither leaves later nor comes back", async () => {
    const { app, server, id, open, send, posted, restart } = await writing();
    server.sockets.refuse();
    server.sockets.cut();
    const held = server.faults.hold(SEND, { times: 1 });
    const sent = [send("Первое"), send("Передумал")];
    await app.do.messageActions.deleteMessageForMe(id, [open().openWindow.messages.at(-1)?.id ?? ""]);
    (await held.next()).release();
    await Promise.all(sent);
    server.sockets.accept();
    expect([posted().length, textIn(app), (await restart()).bodies().slice(2)]).toEqual([1, "", ["Первое"]]);
  });

  test("that has lost its poll says where it is, and never goes as a text", async () => {
    const { app, server, id, stored, posted, restart } = await writing();
    server.faults.drop(SEND, { times: 1 });
    await app.do.sending.sendMessage(id, { kind: "poll", poll });
    for (const [key, value] of stored) {
      if (key.includes("unsent")) stored.set(key, value.replace('"pending_poll"', '"lost"'));
    }
    const restarted = await restart();
    await restarted.app.do.sending.resendFailedMessage(restarted.open().openWindow.messages.at(-1)?.id ?? "");
    expect(restarted.app.slice(statusLine).get().errorText).toMatch(/^Не удалось восстановить опрос/);
    expect(posted()).toEqual([]);
  });

  test("whose files are gone says so, and never goes without them", async () => {
    const { app, server, id, drafts, posted, restart } = await writing();
    server.faults.drop(SEND, { times: 1 });
    await app.do.sending.sendMessage(id, { kind: "text", body: "Смета", files: [file("а.txt")] });
    await drafts.clearUserDrafts(pavel.id);
    vi.spyOn(console, "warn").mockImplementation(() => {});
    const restarted = await restart();
    await restarted.app.do.sending.resendFailedMessage(restarted.open().openWindow.messages.at(-1)?.id ?? "");
    expect(restarted.app.slice(statusLine).get().errorText).toMatch(/^Не удалось восстановить вложения/);
    expect(posted()).toEqual([]);
  });
});

describe("what has failed", () => {
  const resend = (app: AppRuntime, id = "") => app.do.sending.resendFailedMessage(id);

  test("for want of a way to the server stays out of the field, and one press sends all of it in its order", async () => {
    const { app, server, id, send, posted, restart } = await writing();
    server.faults.refuse(SEND, { status: 403, times: 1 });
    await send("Отклонено");
    const outage = server.faults.drop(SEND);
    await send("Раз");
    await app.do.sending.sendMessage(id, { kind: "text", body: "Два", files: [file("а.txt")] });
    expect(textIn(app)).toBe("");
    outage.remove();
    server.faults.refuse(SEND, { status: 502, times: 1 });
    await send("Три");
    server.faults.refuse(SEND, { status: 503, times: 1 });

    const { app: again, open } = await restart();
    const last = () => open().openWindow.messages.at(-1)?.id;
    expect([await resend(again, last()), posted()]).toEqual([false, []]);
    await Promise.all([resend(again, last()), resend(again, last())]);
    expect(posted().map(({ body }) => body)).toEqual(["Раз", "Два", "Три"]);
    expect(open().openWindow.messages.map(({ delivery_status }) => delivery_status)).toContain("failed");
  });

  test.each([
    ["a correction of it", "Встреча в 15:00", "Встреча в 16:00", ["Встреча в 16:00"]],
    ["its file with a caption", "", "Встреча в 16:00", ["Встреча в 16:00"]],
    ["another text", "Встреча в 15:00", "Ладно, потом", ["Встреча в 15:00", "Ладно, потом"]],
  ])("after a refusal gives way to %s", async (_what, refused, next, left) => {
    const { app, server, id, send, restart } = await writing();
    server.faults.refuse(SEND, { status: 403, times: 1 });
    await app.do.draftMedia.addComposerAttachments([file("а.txt")], id);
    await send(refused);
    const again = await restart();
    expect(textIn(again.app)).toBe(refused);
    await again.send(next);
    expect(again.bodies().slice(2)).toEqual(left);
  });

  test("and arrives after all stays beside its correction", async () => {
    const { app, server, open, send, posted } = await writing();
    server.faults.refuse(SEND, { status: 403, times: 1 });
    await send("Встреча в 15:00");
    type(app, "Встреча в 16:00");
    await resend(app, open().openWindow.messages.at(-1)?.id);
    await app.do.sending.sendComposerMessage();
    expect(posted().map(({ body }) => body)).toEqual(["Встреча в 15:00", "Встреча в 16:00"]);
  });
});

describe("texts of one chat", () => {
  /** Keeps the next send from reaching the server until it is let go, or fails it. */
  function slowRequest() {
    const gate = Promise.withResolvers<void>();
    const reached = Promise.withResolvers<void>();
    const plainFetch = fetch;
    let isFirst = true;
    vi.stubGlobal("fetch", async (address: string, init?: RequestInit) => {
      if (isFirst && init?.method === "POST" && address.endsWith("/messages")) {
        isFirst = false;
        reached.resolve();
        await gate.promise;
      }
      return plainFetch(address, init);
    });
    return { ...gate, reached: reached.promise };
  }

  test("keep their order behind a slow request, on screen too, and when the page dies meanwhile", async () => {
    const { app, send, bodies, posted, restart } = await writing();
    const slow = slowRequest();
    const sent = [send("Раз"), send("Два"), send("Три")];
    await app.do.listLoading.refreshConversationListAnew();
    const next = slowRequest();
    slow.resolve();
    await sent[0];
    expect(bodies().slice(2)).toEqual(["Раз", "Два", "Три"]);
    expect((await restart()).bodies().slice(2)).toEqual(["Раз", "Два", "Три"]);
    next.resolve();
    await Promise.all(sent);
    expect(posted().map(({ body }) => body)).toEqual(["Раз", "Два", "Три"]);
  });

  test("that still wait are not covered in the list by those that have arrived", async () => {
    const { send, entry } = await writing();
    const slow = slowRequest();
    const sent = [send("Раз"), send("Два")];
    await slow.reached;
    const next = slowRequest();
    slow.resolve();
    await sent[0];
    expect(entry()?.last_message_preview).toBe("Два");
    next.resolve();
    await Promise.all(sent);
    expect(entry()?.last_message_preview).toBe("Два");
  });

  test("have connections left beside any number of slow uploads", async () => {
    const { app, server, id, send, open, posted } = await writing();
    const answers = server.faults.hold(SEND, { times: 4 });
    const uploads = ["1", "2", "3", "4", "5", "6"].map((body) =>
      app.do.sending.sendMessage(id, { kind: "text", body, files: [file(`${body}.txt`)] }),
    );
    await until(() => posted().length === 4);
    expect(await send("Текст")).toBe(true);
    await app.do.messageActions.deleteMessageForMe(id, [
      open().openWindow.messages.find(({ body }) => body === "5")?.id ?? "",
    ]);
    expect(posted()).toHaveLength(5);
    answers.remove();
    await Promise.all(uploads);
    expect(
      posted()
        .map(({ body }) => body)
        .sort(),
    ).toEqual(["1", "2", "3", "4", "6", "Текст"]);
  });

  test("wait neither for an upload nor for a failed one", async () => {
    const { app, server, id, send, posted } = await writing();
    const slow = slowRequest();
    const upload = app.do.sending.sendMessage(id, { kind: "text", body: "Файл", files: [file("а.txt")] });
    await slow.reached;
    server.faults.refuse(SEND, { times: 1 });
    expect(await Promise.all([send("Не дойдёт"), send("Дойдёт")])).toEqual([false, true]);
    slow.resolve();
    await upload;
    expect(posted().map(({ body }) => body)).toEqual(["Дойдёт", "Файл"]);
  });
});

describe("an edit", () => {
  test("of the last message never takes an older one for what is still on its way", async () => {
    const { app, server, send, open } = await writing();
    const sent = send("Последнее");
    app.do.drafts.editLastMessage();
    expect(composerOf(app).composerEditingMessageId).toBe("");
    await sent;
    app.do.drafts.editLastMessage();
    const lastId = open().openWindow.messages.at(-1)?.id;
    expect(composerOf(app).composerEditingMessageId).toBe(lastId);
    app.do.drafts.cancelMessageEdit();
    server.faults.drop(SEND);
    await send("Не ушло");
    app.do.drafts.editLastMessage();
    expect(composerOf(app).composerEditingMessageId, "past one that has failed").toBe(lastId);
  });

  test("that changes nothing goes on from what was saved elsewhere", async () => {
    const { app, server, id, own, restart } = await writing();
    const saveElsewhere = (body: string) =>
      server.request(pavel.id, EDIT.replace(":id", id).replace(":message", own.id), { body });
    app.do.drafts.startMessageEdit(own);
    await app.do.drafts.saveComposerDraftNow();
    await saveElsewhere("Опечатка");
    await until(() => textIn(app) === "Опечатка");
    expect(composerOf(app).composerEditingMessageId).toBe(own.id);

    const { app: again } = await restart();
    again.do.drafts.editLastMessage();
    type(again, "Опечатка исправлена");
    await saveElsewhere("Опечатки нет");
    await until(() => findOpenMessage(again, id, own.id)?.body === "Опечатки нет");
    expect(textIn(again), "but not what was typed").toBe("Опечатка исправлена");
  });

  test("sets the draft aside with its files, and an answer to somebody sets the edit aside", async () => {
    const { app, id, own, idOf, restart } = await writing();
    type(app, "Черновик");
    await app.do.draftMedia.addComposerAttachments([file("а.txt")], id);
    app.do.drafts.startMessageEdit(own);
    // Chosen before the edit, and read only now.
    await app.do.draftMedia.addComposerAttachments([file("б.txt")], id);
    type(app, "Опечатка");
    expect(composerOf(app).composerFiles).toEqual([]);
    app.do.drafts.selectReplyTarget(idOf(1));
    expect(textIn(app)).toBe("Черновик");

    await app.do.drafts.saveComposerDraftNow();
    const { app: again, bodies } = await restart();
    // The answered message comes with the history.
    await until(() => composerOf(again).composerReplyTarget?.id === idOf(1));
    expect(composerOf(again)).toMatchObject({
      composerEditingMessageId: "",
      composerFiles: { length: 2 },
      unsavedEditIds: [own.id],
    });
    again.do.drafts.openDraft(draftId(id, "edit", own.id));
    await again.do.sending.editMessage();
    expect([bodies().at(-1), textIn(again)]).toEqual(["Опечатка", "Черновик"]);
  });

  test("that fails while the user types on says so, and is kept across a restart", async () => {
    const { app, server, id, own, errorText, restart } = await writing();
    server.faults.drop(EDIT, { times: 1 });
    app.do.drafts.startMessageEdit(own);
    type(app, "Опечатка");
    const saved = app.do.sending.editMessage();
    type(app, "Следующая мысль");
    expect(await saved).toBe(false);
    expect([textIn(app), errorText()]).toEqual(["Следующая мысль", expect.stringMatching(/^Не удалось изменить/)]);

    await app.do.drafts.saveComposerDraftNow();
    const { app: again, bodies } = await restart();
    expect(composerOf(again).unsavedEditIds).toEqual([own.id]);
    again.do.drafts.openDraft(draftId(id, "edit", own.id));
    await again.do.sending.editMessage();
    expect([bodies().at(-1), textIn(again), composerOf(again).unsavedEditIds]).toEqual([
      "Опечатка",
      "Следующая мысль",
      [],
    ]);
  });

  test("of a message that is not loaded is saved all the same", async () => {
    const { app, server, id, own, restart } = await writing();
    app.do.drafts.startMessageEdit(own);
    type(app, "Опечатка");
    await app.do.drafts.saveComposerDraftNow();
    for (let number = 1; number <= 200; number++) server.post(pavel.id, id, `Позже ${number}`);
    const { app: again } = await restart();
    expect(findOpenMessage(again, id, own.id)).toBeNull();

    const outage = server.faults.drop("*");
    expect(await again.do.sending.editMessage()).toBe(false);
    expect(again.slice(statusLine).get().errorText).toMatch(/^Не удалось изменить/);
    expect([composerOf(again).composerEditingMessageId, textIn(again)]).toEqual([own.id, "Опечатка"]);
    outage.remove();
    expect(await again.do.sending.editMessage()).toBe(true);
    expect([textIn(again), server.messages(id)[1]?.body]).toEqual(["", "Опечатка"]);
  });

  test("that is saved again after its answer was lost attaches its files once", async () => {
    const { app, server, id, own, open } = await writing();
    server.faults.drop(EDIT, { times: 1, lose: "answer" });
    app.do.drafts.startMessageEdit(own);
    app.do.drafts.setComposerFiles([file("а.txt")]);
    expect(await app.do.sending.editMessage()).toBe(false);
    await until(() => open().openWindow.messages.at(-1)?.attachments?.length);
    expect(textIn(app)).toBe(own.body);
    expect(await app.do.sending.editMessage()).toBe(true);
    expect(server.messages(id).at(-1)?.attachments).toMatchObject([{ name: "а.txt" }]);
  });

  test("changes pictures in their places, and keeps the recording that it doesn't show", async () => {
    const { app, id, open, post, bodies, posted } = await writing();
    const files = [file("1.png", "image/png"), file("2.png", "image/png"), file("запись.ogg", "audio/ogg")];
    await app.do.sending.sendMessage(id, { kind: "text", body: "", files });
    app.do.drafts.editLastMessage();
    const [first, second, ...rest] = composerOf(app).composerExistingAttachments;
    expect([rest, open().openWindow.messages.at(-1)?.attachments?.length]).toEqual([[], 3]);

    const loaded = await app.do.draftMedia.loadDraftImage(`existing:${first?.id}`);
    expect(await loaded?.text()).toBe("внутри 1.png");
    for (const name of ["черновая.png", "новая.png"]) {
      const edited = file(name, "image/png");
      Object.assign(editMetaOf(edited), { id: `sent:${first?.id}`, prepared: true, replacesAttachmentId: first?.id });
      await app.do.draftMedia.replaceDraftImage(`existing:${first?.id}`, edited);
    }
    await app.do.draftMedia.removeComposerAttachment(`existing:${second?.id}`);
    post("Между делом");
    await until(() => bodies().includes("Между делом"));
    expect(composerOf(app).composerExistingAttachments).toEqual([]);
    await app.do.sending.editMessage();
    expect(posted()[0]?.attachments.map(({ name }) => name)).toEqual(["новая.png", "запись.ogg"]);
  });
});

test.each([
  ["POST /v1/conversations/:id/messages/:message/reactions", "toggleMessageReaction", "Не удалось обновить реакцию"],
  ["DELETE /v1/conversations/:id/messages/:message", "deleteOpenChatMessageForAll", "Не удалось удалить сообщение"],
] as const)("a lost connection does not hide the failure of %s", async (route, action, text) => {
  const { app, server, id, own, errorText } = await writing();
  server.faults.drop(route);
  await app.do.messageActions[action](id, own.id, "👍");
  expect(errorText()).toMatch(new RegExp(`^${text}.*Нет связи`));
});

describe("the composer", () => {
  test("gets text and files back from a send that is too large, and a second try replaces the first", async () => {
    const { app, server, id, send, statuses, posted } = await writing();
    server.faults.refuse(SEND, { status: 413, times: 1 });
    await app.do.draftMedia.addComposerAttachments([file("а.txt")], id);
    await send("Смета");
    expect(app.slice(statusLine).get().notice?.text).toMatch(/^Файл слишком большой/);
    await app.do.sending.sendComposerMessage();
    expect([statuses().slice(2), textIn(app), composerOf(app).composerFiles]).toEqual([["sent"], "", []]);
    expect(posted()).toMatchObject([{ body: "Смета", attachments: [{ name: "а.txt" }] }]);
  });

  test("gets its sticker back for one more try, and drops it for a text that is typed", async () => {
    const { app, server, statuses } = await writing();
    server.faults.refuse(SEND, { status: 400 });
    await app.do.draftMedia.setStickerDraft({ id: "s1" });
    const sent = app.do.sending.sendComposerMessage();
    expect(composerOf(app).composerSticker).toBe(null);
    await sent;
    await app.do.sending.sendComposerMessage();
    const [first, second] = server.requests(SEND).map(({ body }) => body);
    expect(first).toMatchObject({ sticker_id: "s1", body: "" });
    expect([second, statuses().slice(2)]).toEqual([first, ["failed"]]);

    type(app, "Лучше словами");
    expect(composerOf(app).composerSticker).toBe(null);
    await app.do.sending.sendComposerMessage();
    expect(server.requests(SEND).at(-1)?.body).toMatchObject({ body: "Лучше словами" });
  });

  test("gives its reply to a voice note and keeps its text", async () => {
    const { app, id, idOf, posted } = await writing();
    type(app, "Допишу потом");
    app.do.drafts.selectReplyTarget(idOf(1));
    await app.do.sending.sendMessage(id, { kind: "voice", file: file("г.webm", "audio/webm"), durationMs: 900 });
    expect(posted()).toMatchObject([{ replyToId: idOf(1), voiceDurationMs: 900 }]);
    expect([textIn(app), composerOf(app).composerReplyTarget]).toEqual(["Допишу потом", null]);
  });

  test("sends nothing while a photo waits for a decision on its AI result", async () => {
    const { app, send } = await writing();
    const photo = ensureFileEditMeta(file("фото.png", "image/png"));
    editMetaOf(photo).pendingAI = { version: 1 } as PendingImageEdit;
    app.do.drafts.setComposerFiles([photo]);
    expect([await send("Фото"), textIn(app)]).toEqual([false, "Фото"]);
  });

  test("takes a post with its cover only where posts are written, and late files stay with their chat", async () => {
    const { app, id, openChat } = await writing();
    const apply = (chatId: string) => app.do.draftMedia.applyComposerPost("Пост", file("о.png", "image/png"), chatId);
    await expect(apply(id)).rejects.toThrow("Чат или права на отправку изменились.");
    await openChat(CHATS.launch.id);
    await apply(CHATS.launch.id);
    await app.do.draftMedia.addComposerAttachments([file("поздний.txt")], id);
    expect([textIn(app), composerOf(app).composerFiles.map(({ name }) => name)]).toEqual(["Пост", ["о.png"]]);
    await openChat(id);
    expect(composerOf(app).composerFiles.map(({ name }) => name)).toEqual(["поздний.txt"]);
  });
});
