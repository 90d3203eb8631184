import type { Message } from "../../../records/message.ts";
import type { AppRuntime } from "../../../runtime/runtime.ts";
import { deferredWrites } from "../../deferredWrite.ts";
import { draftRepository, draftStore } from "../../drafts/draftStore.ts";
import { memoryDrafts } from "../memoryDrafts.ts";
import { type LocalServer, startClient, storageOver } from "../runningClient.ts";
import { inPage, type Page } from "./pages.ts";

type Client = Awaited<ReturnType<typeof startClient>>;

/** Spoils a client that has just started, to show that the run notices. */
export type Breakage = (page: Page, app: AppRuntime) => void;

/** A person at their device. The device keeps its storage from one page to the next. */
export class Writer {
  readonly id: string;
  readonly #server: LocalServer;
  readonly #breakage: Breakage | undefined;
  readonly #stored = new Map<string, string>();
  readonly #drafts = memoryDrafts();
  #running: { page: Page; client: Client } | undefined;

  constructor(id: string, server: LocalServer, breakage?: Breakage) {
    this.id = id;
    this.#server = server;
    this.#breakage = breakage;
  }

  get page(): Page {
    return this.#current().page;
  }

  get client(): Client {
    return this.#current().client;
  }

  get app(): AppRuntime {
    return this.client.app;
  }

  get chatId(): string {
    return this.client.open().activeConversationId;
  }

  get messages(): readonly Message[] {
    return this.client.open().openWindow.messages;
  }

  act<Result>(work: () => Result): Result {
    return inPage(this.page, work);
  }

  /** In the middle of whatever it is doing. Only a page that is left in good order gets to write its caches. */
  async restart(chatId: string, inGoodOrder = false) {
    if (this.#running) {
      const { app, page } = this;
      inPage(page, () => {
        // What was typed in the last quarter of a second is the one thing that a crash may take.
        void app.resource(draftStore).flushAll();
        if (inGoodOrder) app.resource(deferredWrites).flush();
        page.isAlive = false;
        Object.assign(app.resource(draftRepository), memoryDrafts());
        app.stop();
      });
    }
    const page: Page = { storage: storageOver(this.#stored), isAlive: true, mishaps: [], writes: [] };
    const client = await inPage(page, () => startClient(this.#server, { drafts: this.#drafts, personId: this.id }));
    this.#running = { page, client };
    this.act(() => this.#breakage?.(page, client.app));
    await this.open(chatId);
  }

  open(chatId: string): Promise<void> {
    return this.act(() => this.client.openChat(chatId));
  }

  #current() {
    if (!this.#running) throw new Error("The writer has not started");
    return this.#running;
  }
}
