import type { WebPreferences } from "electron";
import { randomUUID } from "node:crypto";
import { readFileSync } from "node:fs";
import { messageOf } from "../../../shared/untrusted.ts";
import { type DevTools, unlessGone } from "../chromium/devTools.ts";
import { guardPage } from "./guardPage.ts";
import { connectToHost, type HostMessage, type PageRequest, type Reply } from "./hostLine.ts";
import { createRendererApi } from "./rendererApi.ts";
import { watchPage } from "./watchPage.ts";
import { createWire } from "./wire.ts";
import { linkWorlds } from "./worldLink.ts";

export type PageRequests = Record<string, (...values: never[]) => unknown>;

export const SYNC_REQUEST_PATH = "/.stand-in/sync";

const WORLD_NAME = "preload";
const wire = createWire();

/** The isolated script world of a window's top frame, in which the preload script runs before the page. */
export class PreloadWorld {
  readonly #preferences: WebPreferences;
  readonly #requests: PageRequests;
  readonly #password = randomUUID();
  #page: DevTools | undefined;
  /** That of the current document. */
  #context: { id: number; uniqueId: string } | undefined;

  constructor(preferences: WebPreferences, requests: PageRequests) {
    this.#preferences = preferences;
    this.#requests = requests;
  }

  async install(page: DevTools, mainFrameId: string): Promise<void> {
    this.#page = page;
    page.on("Runtime.executionContextCreated", ({ context }) => {
      if (context.name === WORLD_NAME && context.auxData?.frameId === mainFrameId) this.#context = context;
    });
    page.on("Runtime.bindingCalled", ({ name, payload, executionContextId }) => {
      if (name === "toHost" && executionContextId === this.#context?.id) void this.#serve(wire.decode(payload));
    });
    const linkName = JSON.stringify(randomUUID());
    await Promise.all([
      page.send("Runtime.addBinding", { name: "toHost", executionContextName: WORLD_NAME }),
      page.send("Page.addScriptToEvaluateOnNewDocument", {
        source: `if (window === top) (${guardPage})((${linkWorlds})(${linkName}, "page"));`,
      }),
      page.send("Page.addScriptToEvaluateOnNewDocument", { worldName: WORLD_NAME, source: this.#source(linkName) }),
    ]);
  }

  /** A message for a document that has gone is dropped. */
  deliver(message: HostMessage, context = this.#context): void {
    this.#evaluate(`fromHost(${JSON.stringify(wire.encode(message))})`, false, context).catch(unlessGone);
  }

  /** Runs a function that stands alone in this world, as if the user had just clicked. */
  async run<Value, Result>(work: (value: Value) => Result, value: Value): Promise<Awaited<Result> | undefined> {
    const outcome = await this.#evaluate(`(${work})(${JSON.stringify(value)})`, true);
    if (outcome?.exceptionDetails) throw new Error(outcome.result.description);
    return outcome?.result.value;
  }

  async answerWaitingPage(body: string): Promise<string> {
    if (!body.startsWith(this.#password)) return "";
    return wire.encode(await this.#answer(wire.decode(body.slice(this.#password.length))));
  }

  async #serve(request: PageRequest): Promise<void> {
    const asking = this.#context;
    const reply = await this.#answer(request);
    if (request.id) this.deliver({ id: request.id, reply }, asking);
    else if ("failure" in reply) throw new Error(reply.failure);
  }

  async #answer({ name, values }: PageRequest): Promise<Reply> {
    try {
      return { value: await this.#requests[name]?.(...(values as never[])) };
    } catch (error) {
      return { failure: messageOf(error) };
    }
  }

  async #evaluate(expression: string, userGesture: boolean, context = this.#context) {
    if (!context) return undefined;
    const options = { uniqueContextId: context.uniqueId, userGesture, awaitPromise: true, returnByValue: true };
    return this.#page?.send("Runtime.evaluate", { expression, ...options });
  }

  #source(linkName: string): string {
    const { preload, additionalArguments = [] } = this.#preferences;
    const processFacts = JSON.stringify({ argv: additionalArguments, platform: process.platform });
    return `if (window === top) {
      const host = (${connectToHost})((${createWire})(), "${SYNC_REQUEST_PATH}", "${this.#password}");
      const link = (${linkWorlds})(${linkName}, "preload");
      const electron = (${createRendererApi})(host, link);
      (${watchPage})(host, link);
      const require = (name) => {
        if (name !== "electron") throw new Error("module not found: " + name);
        return electron;
      };
      ((process, exports) => {
        ${preload ? readFileSync(preload, "utf8") : ""}
      })(${processFacts}, {});
    }`;
  }
}
