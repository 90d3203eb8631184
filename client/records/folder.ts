import type { ConversationSummary } from "./conversation.ts";

export interface PersonalFolder {
  folder: { id: string; title: string };
  conversations?: ConversationSummary[];
}

/** Seeing a folder never gives access to the chats in it. */
export type SpaceFolderVisibility = "all_space_members" | "strict_members";

export interface SpaceFolder {
  folder: {
    id: string;
    space_id: string;
    title: string;
    visibility?: SpaceFolderVisibility;
    /** This user's own choice. */
    hidden_from_all_chats?: boolean;
  };
  member_ids?: string[];
  conversations?: ConversationSummary[];
  capabilities?: { can_manage_settings?: boolean; can_delete?: boolean; service_managed?: boolean };
}

/** One may manage a folder without being on its list, and then does not see what is in it. */
export function seesFolder({ folder, member_ids }: SpaceFolder, userId: string): boolean {
  return folder.visibility !== "strict_members" || Boolean(member_ids?.includes(userId));
}
