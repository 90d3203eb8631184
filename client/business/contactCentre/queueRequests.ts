import { apiListServiceQueues, apiUpdateServiceQueue } from "../../core/endpoints/serviceQueues.ts";
import { apiCreateSpaceFolder, type SpaceFolderSettings } from "../../core/endpoints/spaceFolders.ts";
import { newClientRequestId } from "../../core/requests/clientRequestId.ts";
import { retryTransientRequest } from "../../core/requests/retryTransientRequest.ts";
import type { ClientServiceQueue, ServiceQueueSettings } from "../../records/clientService.ts";
import { fullQueueSettings } from "./queueRules.ts";

type StoredQueues = readonly ClientServiceQueue[];

export async function readQueues(token: string, spaceId: string): Promise<StoredQueues> {
  return (await apiListServiceQueues(token, spaceId)).queues ?? [];
}

/**
 * Changes the queues that `changes` names by their folders. A queue is written whole, so the stored ones are read right
 * before: what this page holds may be incomplete, or older than a colleague's work.
 */
export async function changeQueues(
  token: string,
  spaceId: string,
  changes: (stored: StoredQueues) => Iterable<readonly [string, ServiceQueueSettings]>,
): Promise<void> {
  const stored = await readQueues(token, spaceId);
  const writes = Array.from(changes(stored), ([id, change]) => {
    const queue = stored.find(({ space_folder_id }) => space_folder_id === id);
    return apiUpdateServiceQueue(token, spaceId, id, fullQueueSettings(queue, change));
  });
  // None is left under way when the lists are read again.
  const results = await Promise.allSettled(writes);
  const failure = results.find((result) => result.status === "rejected");
  if (failure) throw failure.reason;
}

/** Returns the id of the new folder. */
export async function makeFolder(
  token: string,
  spaceId: string,
  settings: SpaceFolderSettings & { title: string },
): Promise<string> {
  const client_request_id = newClientRequestId();
  const made = await retryTransientRequest(() =>
    apiCreateSpaceFolder(token, spaceId, { ...settings, client_request_id }),
  );
  return made.folder.id;
}
