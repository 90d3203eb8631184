/** A person or an AI agent as the server describes them. */
export interface UserProfile {
  id: string;
  first_name?: string;
  last_name?: string;
  display_name?: string;
  phone_last4?: string;
  has_phone?: boolean;
  avatar_url?: string;
  avatar_version?: string | number;
  /** Empty until the person has given their name. */
  profile_completed_at?: string;
  is_virtual?: boolean;
}

/** An entry of the own address book: its names override those that the server sends for the user. */
export interface Contact {
  contact_user_id: string;
  display_name?: string;
  first_name?: string;
  last_name?: string;
}

interface Named {
  display_name?: string | null;
  first_name?: string | null;
  last_name?: string | null;
}

export function fullName(person: Named | undefined): string {
  return [person?.first_name, person?.last_name].filter(Boolean).join(" ").trim();
}

/** Empty for somebody without a name: every place has its own word for them. */
export function personName(person: Named | undefined): string {
  return person?.display_name?.trim() || fullName(person);
}

export function isProfileComplete(user: UserProfile): boolean {
  return Boolean(user.profile_completed_at && user.first_name?.trim() && user.last_name?.trim());
}
