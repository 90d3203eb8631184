import type { PinState } from "../../../../client/records/conversation.ts";
import { Refusal } from "../../http/replies.ts";
import type { Folder, StoredSpace, User } from "../../organisation.ts";
import type { StoredQueue } from "../clientService/storedQueue.ts";
import { isSpaceManager } from "../spaces/spaceRules.ts";

export interface StoredSpaceFolder extends Folder {
  creatorId?: string;
  clientRequestId?: string;
  /** Absent when everybody in the space sees it. */
  memberIds?: string[];
  linkIds?: string[];
  /** Those who keep its chats out of their list of all chats. */
  hiddenFor?: Set<string>;
  /** Set once requests of clients have been taken here. */
  queue?: StoredQueue;
}

/** An entry in a space's lists that opens each member's own direct chat with somebody. */
export interface SpaceLink {
  id: string;
  targetUserId: string;
  addedById: string;
  /** Shown only in the folders that hold it. */
  hiddenFromSpace: boolean;
  /** One without an owner is for everyone. */
  pins: { ownerId?: string; pin: PinState }[];
}

export function seesFolder(folder: StoredSpaceFolder, userId: string): boolean {
  return folder.memberIds?.includes(userId) ?? true;
}

export function managesFolder(space: StoredSpace, folder: StoredSpaceFolder, userId: string): boolean {
  return folder.creatorId === userId || isSpaceManager(space, userId);
}

export function visibleFolder(space: StoredSpace, folderId: string, user: User): StoredSpaceFolder {
  const folder = space.folders.find(({ id }) => id === folderId);
  if (folder && (seesFolder(folder, user.id) || managesFolder(space, folder, user.id))) return folder;
  throw new Refusal(404, "space_folder_not_found", "Папка удалена или больше недоступна.");
}

export function seesLink(space: StoredSpace, link: SpaceLink, userId: string): boolean {
  if (!space.roles.has(userId) || link.targetUserId === userId) return false;
  return (
    !link.hiddenFromSpace ||
    space.folders.some((folder) => folder.linkIds?.includes(link.id) && seesFolder(folder, userId))
  );
}
