import type { SpaceFolder } from "../../records/folder.ts";

/** A folder of the space, or the wish for a new one. */
export interface FolderPick {
  /** Empty for none. */
  readonly id: string;
  /** Of the new folder, before and after it has been made. */
  readonly title: string;
}

export const CREATE_SPACE_FOLDER_OPTION = "__create_space_folder__";
export const NO_FOLDER: FolderPick = { id: "", title: "" };

export function isNewFolder({ id }: FolderPick): boolean {
  return id === CREATE_SPACE_FOLDER_OPTION;
}

/** A folder that has been deleted meanwhile is no longer picked. One that has just been made is not listed yet. */
export function currentPick(folders: readonly SpaceFolder[], pick: FolderPick): FolderPick {
  return isNewFolder(pick) || pick.title || folders.some(({ folder }) => folder.id === pick.id) ? pick : NO_FOLDER;
}
