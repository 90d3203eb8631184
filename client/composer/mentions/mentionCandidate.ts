export interface MentionCandidate {
  user_id: string;
  display_name?: string | null;
  first_name?: string | null;
  last_name?: string | null;
  avatar_url?: string | null;
}

export function mentionCandidateName({ display_name, first_name, last_name }: MentionCandidate): string {
  const name = display_name?.trim() || [first_name, last_name].filter(Boolean).join(" ");
  return name.replace(/\s+/g, " ").trim();
}
