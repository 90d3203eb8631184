import type { UserProfile } from "../../records/user.ts";
import { defineSlice } from "../../runtime/slice.ts";

export interface AvatarDraft {
  file: File;
  previewUrl: string;
}

/** The own name and photo while they are edited, at the last step of signing up and on the profile page. */
export const profileForm = defineSlice("profileForm", "account", () => ({
  /** Null until it is touched. */
  firstNameInput: null as string | null,
  lastNameInput: null as string | null,
  avatarDraft: null as AvatarDraft | null,
}));

/** As they are typed, or else stored. */
export function namesInForm(
  { firstNameInput, lastNameInput }: ReturnType<typeof profileForm.initial>,
  user: UserProfile | undefined,
): { firstName: string; lastName: string } {
  return {
    firstName: firstNameInput ?? user?.first_name ?? "",
    lastName: lastNameInput ?? user?.last_name ?? "",
  };
}
