import { beforeEach, expect, test, vi } from "vitest";
import { seededRun } from "../testing/seededRun/seededRun.ts";
import type { Breakage } from "../testing/seededRun/Writer.ts";
import { sendingQueues } from "./delivery.ts";

vi.mock("../../core/requests/authRuntime.ts", async () => {
  return (await import("../testing/seededRun/pages.ts")).authRuntimeByPage;
});

/** The run types faster than anybody, so nothing would ever come back to be corrected. */
vi.mock("./typingSignal.ts", async (original) => ({ ...(await original<object>()), pauseOfTyping: async () => {} }));

/** `SENDING_SEEDS=1,2,3` tries others. */
const SEEDS = (process.env.SENDING_SEEDS ?? "8,2026").split(",").map(Number);
const PATIENCE_MS = 120_000;

beforeEach(() => void vi.spyOn(console, "warn").mockImplementation(() => {}));

test.each(SEEDS)(
  "on a bad network nothing is lost, doubled or swapped, and all see the same (seed %i)",
  async (seed) => expect(await seededRun(seed, 200)).toEqual([]),
  PATIENCE_MS,
);

test.each<[string, Breakage, RegExp]>([
  [
    "keeps unsent messages only in memory",
    (page) => {
      const { setItem } = page.storage;
      page.storage.setItem = (key: string, value: string) => void (key.includes("unsent") || setItem(key, value));
    },
    /is lost/,
  ],
  [
    "makes up a new request id for every attempt",
    (page) => {
      const tried = new Set<string>();
      page.tamper = ({ body, ...request }) => {
        if (typeof body !== "string") return { ...request, body };
        const isRepeat = tried.has(body);
        tried.add(body);
        return { ...request, body: isRepeat ? body.replace('"client_request_id":"', "$&again-") : body };
      };
    },
    /arrived twice/,
  ],
  [
    "leaves a refused text behind when it is corrected",
    (_page, app) => void (app.do.messages.removeMessageLocally = () => {}),
    /arrived twice/,
  ],
  [
    "sends all texts at once",
    (_page, app) => void (app.resource(sendingQueues).run = (_key, task) => task()),
    /swapped/,
  ],
])(
  "the run finds fault with a client that %s",
  async (_fault, breakage, finding) => expect((await seededRun(1, 0, breakage)).join()).toMatch(finding),
  PATIENCE_MS,
);
