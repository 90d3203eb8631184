import type { HistoryCursor, MessagePage } from "../../records/message.ts";
import { defineResource, type AppRuntime } from "../../runtime/runtime.ts";
import { defineSlice } from "../../runtime/slice.ts";
import { currentUserId } from "../../session/login.ts";
import type { HistoryRepository } from "./HistoryRepository.ts";

// The way to the messages that this device keeps. Every use stands behind `VIRTUALIZED_HISTORY_ENABLED`, so that a
// build without it has none of this.

export const historyStorage = defineSlice("historyStorage", "device", () => ({
  /** Nothing new is kept: the database is full, damaged or out of reach. */
  paused: false,
}));

const repository = defineResource("historyRepository", "device", (app) => {
  let loading: Promise<HistoryRepository> | null = null;
  return async () => {
    // The environment is asked here itself: a bundler follows an import behind a constant of another file.
    if (import.meta.env?.VITE_ENABLE_BOUNDED_HISTORY !== "true") throw new Error("This build keeps no history");
    loading ??= import("./HistoryRepository.ts").then(
      (code) => new code.HistoryRepository((paused) => app.slice(historyStorage).set({ paused })),
    );
    try {
      return await loading;
    } catch (error) {
      loading = null;
      throw error;
    }
  };
});

/** Uses take effect in the order of their calls. Without the code it is as if nothing were stored. */
export async function withStoredHistory<Result>(
  app: AppRuntime,
  work: (history: HistoryRepository, account: string) => Result | Promise<Result>,
): Promise<Result | undefined> {
  const account = currentUserId(app);
  try {
    return await work(await app.resource(repository)(), account);
  } catch (error) {
    console.warn("[history] the device's copy of the history was not used", error);
    return undefined;
  }
}

/** Call it before the server is asked for a page; what it returns keeps the answer. */
export function expectHistoryPage(app: AppRuntime, conversationId: string) {
  const account = currentUserId(app);
  const asked = withStoredHistory(app, (history) => history.beginRead());
  return async (
    { messages = [], next_cursor: cursor }: MessagePage,
    place: { kind: "tail" | "around" } | { kind: "before"; before: HistoryCursor },
  ) => {
    const revision = await asked;
    // Only a page that is known to reach up to a message can be joined to it.
    const before = "before" in place && place.before.beforeCreatedAt;
    const end = before ? ([before, place.before.beforeId] as const) : undefined;
    const kind = place.kind === "before" && !end ? "around" : place.kind;
    const page = { kind, before: end, messages, reachesStart: !cursor?.before_id };
    if (revision)
      await withStoredHistory(app, (history) => history.commitPage(account, conversationId, { ...page, revision }));
  };
}
