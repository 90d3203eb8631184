import { setTimeout as sleep } from "node:timers/promises";
import { PEOPLE } from "../../../../platform/messenger/sample/facts.ts";
import { isConfirmedMessage } from "../../../records/message.ts";
import type { AppRuntime } from "../../../runtime/runtime.ts";
import { draftId } from "../../drafts/composerDraft.ts";
import { composerMode, composerState, composerText } from "../../drafts/composerState.ts";
import { draftStore } from "../../drafts/draftStore.ts";
import { findConversation } from "../../list/conversationList.ts";
import { type LocalServer, startServer, until } from "../runningClient.ts";
import { KINDS } from "./kinds.ts";
import { type Mishap, separatePages } from "./pages.ts";
import { expectSameAsServer, faultsOf, forwardMark, textsOnServer, type Written } from "./verdict.ts";
import { type Breakage, Writer } from "./Writer.ts";

/** The first owns the chats. */
const WRITERS = [PEOPLE.pavel.id, PEOPLE.marina.id, PEOPLE.olga.id] as const;
const MISHAPS: Mishap[] = ["slow request", "slow answer", "refused", "lost request", "lost answer"];

/**
 * Three people use two chats on a bad network; resolves to what went wrong. The seed fixes what they try, not how the
 * answers interleave: the verdict has to hold for every order, so a busy machine cannot change it.
 */
export async function seededRun(seed: number, steps: number, breakage?: Breakage): Promise<string[]> {
  const { server } = await startServer();
  separatePages();
  const run = new Run(server, seed, breakage);
  await run.begin();
  for (let step = 0; step < steps; step++) await run.step();
  await run.endBadly();
  return run.verdict();
}

class Run {
  readonly #server: LocalServer;
  readonly #writers: Writer[];
  readonly #chatIds: string[];
  #seed: number;
  #marks = 0;
  /** What must not get lost. Whatever its own writer deletes or overwrites leaves it. */
  readonly #written = new Set<Written & { editedId?: string }>();
  /** Texts that were written back to back and all got through. */
  readonly #rows: { chatId: string; marks: string[] }[] = [];
  readonly #forwardedIds = new Set<string>();
  readonly #deletedIds = new Set<string>();

  constructor(server: LocalServer, seed: number, breakage?: Breakage) {
    this.#server = server;
    this.#seed = seed;
    this.#writers = WRITERS.map((id) => new Writer(id, server, breakage));
    this.#chatIds = ["Первый", "Второй"].map((title) => server.createGroup({ title, memberIds: [...WRITERS] }).id);
  }

  async begin() {
    for (const writer of this.#writers) await writer.restart(this.#pick(this.#chatIds));
  }

  async step() {
    const writer = this.#pick(this.#writers);
    if (this.#random() < 0.45) writer.page.mishaps.push(this.#pick(MISHAPS));
    const times = (count: number, action: () => unknown) => Array.from({ length: count }, () => action);
    const actions = [
      ...Object.values(KINDS).flatMap((kind) => times(2, () => this.#write(writer, kind))),
      ...times(2, () => void this.#writeTwo(writer)),
      ...times(2, () => this.#writeOffline(writer)),
      ...times(4, () => this.#edit(writer)),
      ...times(3, () => this.#forward(writer)),
      ...times(3, () => void this.#resend(writer)),
      ...times(2, () => this.#react(writer)),
      ...times(2, () => writer.open(this.#pick(this.#chatIds))),
      () => this.#delete(writer),
      () => this.#loseChat(writer),
      () => writer.restart(writer.chatId, this.#random() < 0.5),
      () => this.#server.sockets.cut(writer.id),
      () => this.#server.expireTokens(writer.id),
    ];
    await writer.act(this.#pick(actions));
    await sleep(this.#random() * 12);
  }

  /** The worst cases, which chance might have left out: a slow first text, a lost answer, a page that dies in mid-send. */
  async endBadly() {
    for (const writer of this.#writers) {
      writer.page.mishaps.length = 0;
      await this.#rest(writer);
      await expectSameAsServer(this.#server, writer);
    }
    for (const writer of this.#writers) {
      await writer.act(async () => {
        while (!this.#clearComposer(writer)) await this.#rest(writer);
        await this.#rest(writer);
        await this.#writeOffline(writer);
        await this.#loseChat(writer);
        await this.#rest(writer);
        writer.page.mishaps.push("refused");
        await writer.client.send(this.#mark(writer));
        await this.#correct(writer);
        writer.page.mishaps.push("slow request");
        await this.#writeTwo(writer);
        writer.page.isDeaf = true;
        writer.page.mishaps.push("lost answer");
        await writer.client.send(this.#mark(writer));
        await this.#resendLast(writer);
        writer.page.mishaps.push("never sent");
        void writer.client.send(this.#mark(writer));
      });
      await writer.restart(writer.chatId);
    }
  }

  /** As things stand, and once more after everything that had failed was sent again. */
  async verdict(): Promise<string[]> {
    const faults = new Set<string>();
    for (const writer of this.#writers) {
      for (const chatId of this.#chatIds) {
        await writer.open(chatId);
        await expectSameAsServer(this.#server, writer);
        for (const fault of faultsOf(this.#server, writer, this.#written)) faults.add(fault);
        while (this.#failed(writer).length > 0 && (await writer.act(() => this.#resendLast(writer))));
        for (const { id } of this.#failed(writer)) faults.add(`${id} is stuck`);
        await expectSameAsServer(this.#server, writer);
        for (const fault of faultsOf(this.#server, writer, this.#written)) faults.add(fault);
      }
    }
    // An unsaved edit of a message that was deleted since goes out as a new one, at a place of its own.
    const kept = new Set(Array.from(this.#written, ({ mark }) => mark));
    for (const { chatId, marks } of this.#rows) {
      const texts = textsOnServer(this.#server, chatId);
      const found = marks.filter((mark) => kept.has(mark));
      const places = found.map((mark) => texts.findIndex((text) => text.includes(mark))).filter((place) => place >= 0);
      const isNext = (place: number, index: number) => place > (places[index - 1] ?? -1);
      if (!places.every(isNext)) faults.add(`${marks.join(", ")} swapped or glued`);
    }
    return [...faults];
  }

  #write(writer: Writer, kind: (typeof KINDS)[string]) {
    if (this.#clearComposer(writer)) void kind(writer, this.#mark(writer));
  }

  async #writeTwo(writer: Writer) {
    if (!this.#clearComposer(writer)) return;
    const { chatId, client } = writer;
    const marks = [this.#mark(writer), this.#mark(writer)];
    if ((await Promise.all(marks.map(client.send))).every(Boolean)) this.#rows.push({ chatId, marks });
  }

  /** Each text is typed behind whatever the field holds. Then one press sends them all. */
  async #writeOffline(writer: Writer) {
    if (!this.#clearComposer(writer)) return;
    const { chatId, client, page, app } = writer;
    const marks = [this.#mark(writer), this.#mark(writer), this.#mark(writer)];
    page.isOffline = true;
    for (const mark of marks) await client.send(composerText(app).body + mark);
    page.isOffline = false;
    void this.#resendLast(writer).then((allLeft) => allLeft && this.#rows.push({ chatId, marks }));
  }

  /** Its owner removes the writer in the middle of everything, and takes them back. */
  async #loseChat(writer: Writer) {
    const { chatId, id, app } = writer;
    const [ownerId] = WRITERS;
    if (id === ownerId) return;
    const members = `/v1/conversations/${chatId}/members`;
    await this.#server.request(ownerId, `DELETE ${members}/${id}`);
    await until(() => writer.chatId === "");
    await this.#server.request(ownerId, `POST ${members}`, { member_ids: [id] });
    await until(() => findConversation(app, chatId));
    await writer.open(chatId);
  }

  #resendLast(writer: Writer): Promise<boolean> {
    return writer.app.do.sending.resendFailedMessage(this.#failed(writer).at(-1)?.id ?? "");
  }

  /** Adds to a text that was refused and has come back. */
  #correct(writer: Writer) {
    const { body } = composerText(writer.app);
    return writer.client.send(`${body} ${this.#mark(writer)}`);
  }

  /** Over whatever the composer holds, which has to come back. */
  #edit(writer: Writer) {
    const { app } = writer;
    const own = this.#confirmed(writer).filter(({ capabilities }) => capabilities?.can_edit);
    if (own.length === 0 || composerMode(app) === "forward") return;
    const message = this.#pick(own);
    app.do.drafts.startMessageEdit(message);
    const { body } = composerText(app);
    // The text that was edited may be older than the server's.
    this.#release(({ editedId, mark }) => editedId === message.id && !body.includes(mark));
    app.do.drafts.applyComposerSnapshot({ body: `${body} ${this.#mark(writer, message.id)}`, mentions: [] });
    void app.do.sending.editMessage();
  }

  async #forward(writer: Writer) {
    const { app, id } = writer;
    const [targetId = ""] = this.#chatIds.filter((chatId) => chatId !== writer.chatId);
    const fresh = this.#confirmed(writer).filter((message) => !this.#forwardedIds.has(message.id));
    const messages = fresh.slice(-2);
    if (messages.length === 0 || isForwarding(app, targetId)) return;
    for (const message of messages) {
      this.#forwardedIds.add(message.id);
      this.#written.add({ mark: forwardMark(id, message.id), writer, chatId: targetId });
    }
    await app.do.forwarding.stageForwardMessages(messages, targetId);
    await writer.client.settled();
    if (!app.slice(composerState).get().composerHasText) app.do.drafts.setComposerText(this.#mark(writer));
    void app.do.sending.sendComposerMessage();
  }

  async #resend(writer: Writer) {
    const failed = this.#failed(writer);
    if (failed.length > 0) await writer.app.do.sending.resendFailedMessage(this.#pick(failed).id);
  }

  #react(writer: Writer) {
    const message = this.#confirmed(writer).at(-1);
    if (message)
      void writer.app.do.messageActions.toggleMessageReaction(writer.chatId, message.id, this.#pick(["👍", "🔥"]));
  }

  #delete(writer: Writer) {
    const message = this.#confirmed(writer).findLast(({ id, is_own }) => is_own && !this.#forwardedIds.has(id));
    if (!message) return;
    const index = this.#server.messages(writer.chatId).findIndex(({ id }) => id === message.id);
    const text = textsOnServer(this.#server, writer.chatId)[index] ?? "";
    this.#deletedIds.add(message.id);
    this.#release(({ mark, editedId }) => editedId === message.id || text.includes(mark));
    void writer.app.do.messageActions.deleteOpenChatMessageForAll(writer.chatId, message.id);
  }

  /** Presses Enter on what is there; corrects or wipes what has come back after a refusal. Tells whether it is empty. */
  #clearComposer(writer: Writer): boolean {
    const { app, chatId } = writer;
    const { drafts, sending } = app.do;
    const choice = app.resource(draftStore).shownDraft(chatId)?.failedRequestId ? this.#random() : 1;
    if (composerMode(app) === "edit") void sending.editMessage();
    else if (choice < 0.3) void drafts.replaceDraft(chatId, null);
    else if (choice < 0.7) void this.#correct(writer);
    else void sending.sendComposerMessage();
    return drafts.composerDraftSnapshot() === null;
  }

  async #rest(writer: Writer) {
    await sleep(0);
    await until(
      () =>
        !writer.messages.some(({ delivery_status }) => delivery_status === "pending") &&
        !this.#chatIds.some((chatId) => isForwarding(writer.app, chatId)),
    );
  }

  #confirmed(writer: Writer) {
    return writer.messages.filter((message) => isConfirmedMessage(message) && !this.#deletedIds.has(message.id));
  }

  #failed(writer: Writer) {
    return writer.messages.filter(({ delivery_status }) => delivery_status === "failed");
  }

  #mark(writer: Writer, editedId?: string): string {
    const mark = `«${++this.#marks}»`;
    this.#written.add({ mark, writer, chatId: writer.chatId, editedId });
    return mark;
  }

  #release(isGivenUp: (written: Written & { editedId?: string }) => boolean) {
    for (const written of this.#written) if (isGivenUp(written)) this.#written.delete(written);
  }

  #random(): number {
    this.#seed = (Math.imul(this.#seed, 1_664_525) + 1_013_904_223) >>> 0;
    return this.#seed / 2 ** 32;
  }

  #pick<Item>(items: readonly Item[]): Item {
    return items[Math.floor(this.#random() * items.length)] as Item;
  }
}

function isForwarding(app: AppRuntime, chatId: string): boolean {
  return app.resource(draftStore).getConversation(draftId(chatId, "forward"))?.place === "sending";
}
