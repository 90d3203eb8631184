import type { UserProfile } from "../../records/user.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { defineSlice } from "../../runtime/slice.ts";

export interface AvatarDraft {
  file: File;
  previewUrl: string;
}

/** The own name and photo while they are edited, at the last step of signing up and on the profile page. */
export const profileForm = defineSlice("profileForm", "account", () => ({
  firstNameInput: "",
  lastNameInput: "",
  avatarDraft: null as AvatarDraft | null,
}));

export function setProfileNameFields(app: AppRuntime, user: UserProfile): void {
  app.slice(profileForm).set({ firstNameInput: user.first_name ?? "", lastNameInput: user.last_name ?? "" });
}
