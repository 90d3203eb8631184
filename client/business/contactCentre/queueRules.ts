import type { ClientServiceQueue, ServiceQueueSettings } from "../../records/clientService.ts";
import type { SpaceFolder } from "../../records/folder.ts";

/** A folder of the space with what makes it a queue. */
export interface Queue {
  readonly folder: SpaceFolder;
  readonly settings: ClientServiceQueue;
}

/** A folder that the contact centre uses, as a queue or as the archive of some. */
export interface CentreFolder {
  readonly folder: SpaceFolder;
  readonly settings?: ClientServiceQueue;
  readonly archiveOf: readonly string[];
}

export const FIRST_RESPONSE_MINUTES = 60;
export const RESOLUTION_MINUTES = 1440;
export const AUTOCLOSE_MINUTES = 1440;

const ORDER_STEP = 10;
const { compare } = new Intl.Collator("ru");

/** The server takes a queue only as a whole: what a change leaves out is sent as it is stored. */
export function fullQueueSettings(
  stored: ClientServiceQueue | undefined,
  change: ServiceQueueSettings,
): Required<ServiceQueueSettings> {
  const queue = { ...stored, ...change };
  return {
    enabled: true,
    show_assigned_to_others: queue.show_assigned_to_others !== false,
    resolved_archive_folder_id: queue.resolved_archive_folder_id ?? "",
    default_responsible_user_id: queue.default_responsible_user_id ?? "",
    routing_policy: queue.routing_policy || "manual",
    sla_first_response_minutes: queue.sla_first_response_minutes || FIRST_RESPONSE_MINUTES,
    sla_resolution_minutes: queue.sla_resolution_minutes || RESOLUTION_MINUTES,
    autoclose_inactivity_minutes: queue.autoclose_inactivity_minutes || AUTOCLOSE_MINUTES,
    default_priority: queue.default_priority || "normal",
    team_member_ids: queue.team_member_ids ?? [],
    skills: queue.skills ?? [],
    business_hours: queue.business_hours ?? {},
    public_enabled: queue.public_enabled === true,
    public_title: queue.public_title ?? "",
    public_description: queue.public_description ?? "",
    public_chat_enabled: queue.public_chat_enabled !== false,
    public_call_enabled: queue.public_call_enabled === true,
    public_sort_order: queue.public_sort_order ?? 0,
    public_webchat_bridge_id: queue.public_webchat_bridge_id ?? "",
  };
}

/** In the order of the folders. One whose folder is gone is no queue any more, and neither is it an archive. */
export function enabledQueues(folders: readonly SpaceFolder[], stored: readonly ClientServiceQueue[]): Queue[] {
  const byFolder = new Map(stored.map((settings) => [settings.space_folder_id, settings]));
  return folders.flatMap((folder) => {
    const settings = byFolder.get(folder.folder.id);
    if (!settings?.enabled) return [];
    const hasArchive = folders.some((other) => other.folder.id === settings.resolved_archive_folder_id);
    return { folder, settings: hasArchive ? settings : { ...settings, resolved_archive_folder_id: "" } };
  });
}

export function lineTitle({ folder, settings }: Queue): string {
  return settings.public_title || folder.folder.title;
}

export function publicLines(queues: readonly Queue[]): Queue[] {
  return queues
    .filter(({ settings }) => settings.public_enabled === true)
    .toSorted((one, other) => orderOf(one) - orderOf(other) || compare(lineTitle(one), lineTitle(other)));
}

/** A line that is new in the profile goes to its end, unless it has had a place there before. */
export function lineOrder(stored: readonly ClientServiceQueue[], queueId: string): number {
  const line = stored.find(({ space_folder_id }) => space_folder_id === queueId);
  if (line?.public_sort_order || line?.public_enabled) return line.public_sort_order ?? 0;
  const orders = stored
    .filter((queue) => queue.enabled && queue.public_enabled)
    .map((queue) => queue.public_sort_order);
  return Math.max(0, ...orders.map((order) => order ?? 0)) + ORDER_STEP;
}

/** New places for all lines, by their folders, once one has been dropped on another. Null when nothing moves. */
export function movedLines(lines: readonly Queue[], draggedId: string, targetId: string): Map<string, number> | null {
  const ids = lines.map(({ folder }) => folder.folder.id);
  const target = ids.indexOf(targetId);
  if (draggedId === targetId || target < 0 || !ids.includes(draggedId)) return null;
  const order = ids.filter((id) => id !== draggedId).toSpliced(target, 0, draggedId);
  return new Map(order.map((id, index) => [id, (index + 1) * ORDER_STEP]));
}

export function centreFolders(folders: readonly SpaceFolder[], queues: readonly Queue[]): CentreFolder[] {
  return folders
    .map((folder) => ({
      folder,
      settings: queues.find((queue) => queue.folder === folder)?.settings,
      archiveOf: queues
        .filter(({ settings }) => settings.resolved_archive_folder_id === folder.folder.id)
        .map((queue) => queue.folder.folder.title || "очередь"),
    }))
    .filter(({ settings, archiveOf }) => settings || archiveOf.length > 0);
}

/** Whole minutes, at least one; anything else stands for the usual term. */
export function parseMinutes(text: string, usual: number): number {
  const minutes = Number.parseInt(text, 10);
  return minutes > 0 ? minutes : usual;
}

/** The title of the folder that something is sent to. */
export function bridgeQueueFolderTitle(folders: readonly SpaceFolder[], id: string | undefined): string {
  if (!id) return "без папки";
  return folders.find(({ folder }) => folder.id === id)?.folder.title ?? "папка удалена";
}

function orderOf({ settings }: Queue): number {
  return settings.public_sort_order ?? 0;
}
