/*
 * Decides which folders of a space are queues and how their settings are read. A folder is one
 * while it has queue settings that are enabled; lookups, public lines and the guard for managed
 * folders all start from that test. Nothing here changes a space.
 */
import type { ClientServiceQueue, ServiceQueueSettings } from "../../../../client/records/clientService.ts";
import { Refusal } from "../../http/replies.ts";
import type { StoredSpace } from "../../organisation.ts";
import type { StoredSpaceFolder } from "../spaceFolders/storedFolders.ts";

/**
 * With every setting present, readers need no defaults of their own.
 */
export type StoredQueue = Required<ServiceQueueSettings>;

/** A folder in which the requests of clients arrive. */
export interface QueueFolder extends StoredSpaceFolder {
  queue: StoredQueue;
}

/**
 * One shared object, so spread it into a new one before changing anything, and replace its lists
 * instead of pushing to them. 1440 minutes are one day.
 */
export const NEW_QUEUE: StoredQueue = {
  enabled: true,
  show_assigned_to_others: true,
  resolved_archive_folder_id: "",
  default_responsible_user_id: "",
  routing_policy: "manual",
  sla_first_response_minutes: 60,
  sla_resolution_minutes: 1440,
  autoclose_inactivity_minutes: 1440,
  default_priority: "normal",
  team_member_ids: [],
  skills: [],
  business_hours: {},
  public_enabled: false,
  public_title: "",
  public_description: "",
  public_chat_enabled: true,
  public_call_enabled: false,
  public_sort_order: 0,
  public_webchat_bridge_id: "",
};

export function queuesOf(space: StoredSpace): QueueFolder[] {
  return space.folders.filter(isQueue);
}

/**
 * A folder that exists but is not an enabled queue is refused just like an unknown id.
 */
export function queueIn(space: StoredSpace, folderId: string): QueueFolder {
  const folder = queuesOf(space).find(({ id }) => id === folderId);
  if (!folder)
    throw new Refusal(404, "service_queue_not_found", "Эта очередь удалена или больше не принимает обращения.");
  return folder;
}

/** Where the resolved requests of a queue stand, if anywhere. */
export function archiveOf(space: StoredSpace, { queue }: QueueFolder): StoredSpaceFolder | undefined {
  // An id whose folder has been deleted gives undefined.
  return space.folders.find(({ id }) => id === queue.resolved_archive_folder_id);
}

/** What visitors may write to or call, in the order of the space's public profile. */
export function publicLines(space: StoredSpace): QueueFolder[] {
  // Lower numbers come first: support with 10 stands before acquiring with 20. Equal numbers fall
  // back to the Russian alphabetical order of the titles shown.
  return queuesOf(space)
    .filter(({ queue }) => queue.public_enabled)
    .toSorted(
      (one, other) =>
        one.queue.public_sort_order - other.queue.public_sort_order ||
        lineTitle(one).localeCompare(lineTitle(other), "ru"),
    );
}

export function lineTitle({ title, queue }: QueueFolder): string {
  // An empty public title also falls back to the folder's own, which ?? would not do.
  return queue.public_title || title;
}

/** Queues and their archives are changed in the settings of the contact centre only. */
export function isServiceManaged(space: StoredSpace, folder: StoredSpaceFolder): boolean {
  // Archives are compared as objects, so the folder passed in must be the one the space holds and
  // not a copy. The archive of a disabled queue is not counted.
  return isQueue(folder) || queuesOf(space).some((queue) => archiveOf(space, queue) === folder);
}

/**
 * The archive id is set after the spread, so that the id of a deleted folder is not sent out.
 */
export function queueRecord(space: StoredSpace, folder: QueueFolder): ClientServiceQueue {
  return {
    space_folder_id: folder.id,
    ...folder.queue,
    resolved_archive_folder_id: archiveOf(space, folder)?.id ?? "",
  };
}

function isQueue(folder: StoredSpaceFolder): folder is QueueFolder {
  // Comparing with true also turns away folders that have no queue at all.
  return folder.queue?.enabled === true;
}
