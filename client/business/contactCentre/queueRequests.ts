import { apiListServiceQueues, apiUpdateServiceQueue } from "../../core/endpoints/serviceQueues.ts";
import { apiCreateSpaceFolder, type SpaceFolderSettings } from "../../core/endpoints/spaceFolders.ts";
import { hasErrorStatus } from "../../core/requests/ApiRequestError.ts";
import { newClientRequestId } from "../../core/requests/clientRequestId.ts";
import { retryTransientRequest } from "../../core/requests/retryTransientRequest.ts";
import type { ClientServiceQueue, ServiceQueueSettings } from "../../records/clientService.ts";
import { useApp } from "../../runtime/context.ts";
import { defineResource } from "../../runtime/runtime.ts";
import { fullQueueSettings } from "./queueRules.ts";

type StoredQueues = readonly ClientServiceQueue[];

export interface FolderMaker {
  (token: string, folder: SpaceFolderSettings & { title: string }): Promise<string>;
}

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

/** Of the folders that may have been made, by what was asked for. */
const folderRequestIds = defineResource("folderRequestIds", "account", () => new Map<string, string>());

/** For a form that may be sent again: a folder whose answer was lost is asked for, not made a second time. */
export function useFolderMaker(spaceId: string): FolderMaker {
  const requestIds = useApp().resource(folderRequestIds);
  return async (token, folder) => {
    const wanted = JSON.stringify([spaceId, folder]);
    const client_request_id = requestIds.get(wanted) ?? newClientRequestId();
    requestIds.set(wanted, client_request_id);
    try {
      const made = await retryTransientRequest(() =>
        apiCreateSpaceFolder(token, spaceId, { ...folder, client_request_id }),
      );
      // The next folder of this name is another one.
      requestIds.delete(wanted);
      return made.folder.id;
    } catch (error) {
      if (hasErrorStatus(error, 400, 401, 403, 404, 409, 422)) requestIds.delete(wanted);
      throw error;
    }
  };
}
