/*
 * Lists the queues of a space and changes the settings of one. A change is built on a copy of the
 * held settings, checked, stripped of people who are not in the space, and only then stored and
 * announced, so a refused request leaves the queue as it was.
 */
import { Refusal } from "../../http/replies.ts";
import type { RequestBody } from "../../http/requestBody.ts";
import type { Messenger } from "../../messenger.ts";
import type { StoredSpace } from "../../organisation.ts";
import { agentsOf } from "../agents/storedAgent.ts";
import { callerSpace, requireSpaceManager, tellSpace } from "../spaces/spaceRules.ts";
import { visibleFolder } from "../spaceFolders/storedFolders.ts";
import { NEW_QUEUE, queueRecord, queuesOf, type StoredQueue } from "./storedQueue.ts";

/**
 * These three lists sort the settings by how they are read from the body: as numbers, flags or
 * texts. A new setting must join one of them or get its own line in changedQueue, or else PATCH
 * ignores it.
 */
const MINUTES = ["sla_first_response_minutes", "sla_resolution_minutes", "autoclose_inactivity_minutes"] as const;
const FLAGS = [
  "enabled",
  "show_assigned_to_others",
  "public_enabled",
  "public_chat_enabled",
  "public_call_enabled",
] as const;
const TEXTS = [
  "resolved_archive_folder_id",
  "default_responsible_user_id",
  "routing_policy",
  "default_priority",
  "public_title",
  "public_description",
  "public_webchat_bridge_id",
] as const;

/** Members read the queues, for they move requests between them; those who run the space change them. */
export function serviceQueues(messenger: Messenger): void {
  const { organisation } = messenger;

  messenger.route("GET /v1/client-service/spaces/:id/queues", (request) => {
    const space = callerSpace(organisation, request);
    return { queues: queuesOf(space).map((folder) => queueRecord(space, folder)) };
  });

  messenger.route("PATCH /v1/client-service/spaces/:id/queues/:folder", (request) => {
    const { user, param, body } = request;
    const space = callerSpace(organisation, request);
    requireSpaceManager(space, user.id);
    const folder = visibleFolder(space, param("folder"), user);
    // A folder without queue settings starts from NEW_QUEUE, which is enabled, so this route also
    // turns a plain folder into a queue. Sending enabled as false takes it off the list of queues
    // but keeps its settings.
    const queue = changedQueue(folder.queue ?? NEW_QUEUE, body);
    // Must come before the folder is touched, because it refuses by throwing.
    check(space, folder.id, queue);
    // A page that was opened earlier may still name people who have left.
    const isAgentHere = agentsOf(organisation, space.id).some(({ id }) => id === queue.default_responsible_user_id);
    if (!isAgentHere && !space.roles.has(queue.default_responsible_user_id)) queue.default_responsible_user_id = "";
    queue.team_member_ids = queue.team_member_ids.filter((id) => space.roles.has(id));
    folder.queue = queue;
    // Told after the folder holds the new queue, so that whoever reads it again on this news gets
    // the new settings.
    tellSpace(messenger, space, "space.folders.updated");
    // The queue is optional on a stored folder; naming it here gives queueRecord the type it
    // needs.
    return { queue: queueRecord(space, { ...folder, queue }) };
  });
}

/** A field that is not sent stays as it is. */
function changedQueue(held: StoredQueue, body: RequestBody): StoredQueue {
  // The copy is shallow, so lists and hours are replaced whole and not edited in place. Otherwise
  // a change could reach the held queue or NEW_QUEUE itself.
  const queue = { ...held };
  for (const name of FLAGS) if (body.has(name)) queue[name] = body.flag(name);
  for (const name of TEXTS) if (body.has(name)) queue[name] = body.text(name);
  for (const name of MINUTES) if (body.has(name)) queue[name] = body.number(name);
  if (body.has("public_sort_order")) queue.public_sort_order = body.number("public_sort_order");
  if (body.has("team_member_ids")) queue.team_member_ids = body.texts("team_member_ids");
  if (body.has("skills")) queue.skills = body.texts("skills");
  if (body.has("business_hours")) {
    // The hours sent replace all the held ones, so a day key that is missing from the body is gone
    // afterwards.
    const hours = Object.entries(body.record("business_hours").fields);
    queue.business_hours = Object.fromEntries(hours.map(([days, time]) => [days, String(time)]));
  }
  return queue;
}

function check(space: StoredSpace, folderId: string, queue: StoredQueue): void {
  // Looks at the merged queue and not just at the fields sent. 0, 2.5 and NaN are refused; 1 is
  // the least that passes.
  if (MINUTES.some((name) => !Number.isInteger(queue[name]) || queue[name] < 1)) {
    throw new Refusal(400, "invalid_sla", "Сроки очереди задаются целым числом минут, не меньше одной.");
  }
  const archiveId = queue.resolved_archive_folder_id;
  // No archive is allowed. One that is named must be in this space and must not be the queue's own
  // folder.
  if (archiveId && (archiveId === folderId || !space.folders.some(({ id }) => id === archiveId))) {
    throw new Refusal(422, "invalid_archive_folder", "Выберите для обработанных обращений другую папку пространства.");
  }
}
