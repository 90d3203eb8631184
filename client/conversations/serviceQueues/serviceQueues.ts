import type { ClientServiceQueue, PublicServiceEntry } from "../../records/clientService.ts";
import { isSameRecord } from "../../records/sameRecord.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { defineSlice } from "../../runtime/slice.ts";

/** Where the resolved requests of each queue stand, by the queue's folder. */
export type QueueArchives = ReadonlyMap<string, string>;

export const serviceQueues = defineSlice("serviceQueues", "account", () => ({
  /** The enabled queues of the user's own spaces. */
  queuesBySpace: {} as Readonly<Partial<Record<string, readonly ClientServiceQueue[]>>>,
  archives: new Map() as QueueArchives,
  /** By the queue's folder. Absent while it is not known. */
  callEnabledByQueue: {} as Readonly<Partial<Record<string, boolean>>>,
}));

export function storeQueues(app: AppRuntime, spaceId: string, queues: readonly ClientServiceQueue[]): void {
  const store = app.slice(serviceQueues);
  const { queuesBySpace: held } = store.get();
  if (isSameRecord(held[spaceId], queues)) return;
  const queuesBySpace = { ...held, [spaceId]: queues };
  const enabled = Object.values(queuesBySpace).flatMap(
    (list) => list?.filter((queue) => queue.enabled !== false) ?? [],
  );
  const archives = new Map(enabled.map((queue) => [queue.space_folder_id, queue.resolved_archive_folder_id ?? ""]));
  // Every view of a chat depends on the archives, and few settings of a queue touch them.
  const isSame = isSameRecord([...archives], [...store.get().archives]);
  store.set({ queuesBySpace, ...(!isSame && { archives }) });
}

export function applyQueueCallSettings(
  app: AppRuntime,
  lines: readonly Pick<PublicServiceEntry, "space_folder_id" | "call_enabled">[] = [],
): void {
  const flags = lines.map((line) => [line.space_folder_id, line.call_enabled === true]);
  app.slice(serviceQueues).set(({ callEnabledByQueue: held }) => ({
    callEnabledByQueue: { ...held, ...Object.fromEntries(flags) },
  }));
}
