import { randomUUID } from "node:crypto";
import type { PersonalFolder } from "../../../../client/records/folder.ts";
import { conversationRecord } from "../../chats/conversationRecord.ts";
import { listedSeats, seatIn } from "../../chats/membership.ts";
import { Refusal } from "../../http/replies.ts";
import type { SignedRequest } from "../../http/router.ts";
import type { Messenger } from "../../messenger.ts";
import type { Folder, User } from "../../organisation.ts";

const LONGEST_TITLE = 64;

/** A person's own folders. Nobody else sees them, and no event tells of them. */
export function folders(messenger: Messenger): void {
  const { organisation } = messenger;

  function folderRecord(user: User, { id, title, conversationIds }: Folder): PersonalFolder {
    const seats = listedSeats(organisation, user, conversationIds);
    return { folder: { id, title }, conversations: seats.map((seat) => conversationRecord(organisation, seat)) };
  }

  messenger.route("GET /v1/folders", ({ user }) => ({
    folders: user.folders.map((folder) => folderRecord(user, folder)),
  }));

  messenger.route("POST /v1/folders", (request) => {
    const folder = { id: randomUUID(), title: titleOf(request), conversationIds: [] };
    request.user.folders.push(folder);
    return folderRecord(request.user, folder);
  });

  messenger.route("PATCH /v1/folders/:id", (request) => {
    const folder = callerFolder(request);
    folder.title = titleOf(request, folder);
    return folderRecord(request.user, folder);
  });

  messenger.route("DELETE /v1/folders/:id", (request) => {
    const { user } = request;
    const folder = callerFolder(request);
    user.folders = user.folders.filter((other) => other !== folder);
    for (const { member } of listedSeats(organisation, user, folder.conversationIds)) {
      member.pins = member.pins.filter((pin) => pin.scope_id !== folder.id);
    }
  });

  messenger.route("POST /v1/folders/:id/items", (request) => {
    const folder = callerFolder(request);
    const { id } = seatIn(organisation, request.body.text("conversation_id"), request.user.id).conversation;
    if (!folder.conversationIds.includes(id)) folder.conversationIds.push(id);
    return folderRecord(request.user, folder);
  });

  messenger.route("DELETE /v1/folders/:id/items/:conversation", (request) => {
    const folder = callerFolder(request);
    removeFromFolder(folder, request.param("conversation"));
    return folderRecord(request.user, folder);
  });
}

export function removeFromFolder(folder: Folder, conversationId: string): void {
  folder.conversationIds = folder.conversationIds.filter((id) => id !== conversationId);
}

function callerFolder({ user, param }: SignedRequest): Folder {
  const folder = user.folders.find(({ id }) => id === param("id"));
  if (!folder) throw new Refusal(404, "folder_not_found", "Папка не найдена. Возможно, её уже удалили.");
  return folder;
}

function titleOf({ user, body }: SignedRequest, renamed?: Folder): string {
  const title = body.text("title").trim();
  if (!title) throw new Refusal(400, "invalid_folder_title", "Введите название папки.");
  if ([...title].length > LONGEST_TITLE) {
    throw new Refusal(
      400,
      "invalid_folder_title",
      `Название слишком длинное. Сократите его до ${LONGEST_TITLE} символов.`,
    );
  }
  if (user.folders.some((other) => other !== renamed && other.title.toLowerCase() === title.toLowerCase())) {
    throw new Refusal(409, "folder_title_taken", "Папка с таким названием уже есть. Выберите другое.");
  }
  return title;
}
