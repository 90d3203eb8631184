import { personName } from "../../records/user.ts";

export interface MentionCandidate {
  user_id: string;
  display_name?: string | null;
  first_name?: string | null;
  last_name?: string | null;
  avatar_url?: string | null;
}

export function mentionCandidateName(candidate: MentionCandidate): string {
  return personName(candidate).replace(/\s+/g, " ");
}
