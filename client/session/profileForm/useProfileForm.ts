import { usePreview } from "../../core/media/usePreview.ts";
import { useOldTyped } from "../../frame/forms/oldTyped.ts";
import { useSlice } from "../../runtime/context.ts";
import { sessionState } from "../sessionState.ts";

export interface ProfileForm {
  readonly firstName: string;
  readonly lastName: string;
  readonly photo?: File;
}

/** The own name and photo while they are edited, at the last step of signing up and on the profile page. */
export function useProfileForm() {
  const user = useSlice(sessionState, ({ session }) => session?.user);
  const stored = { firstName: user?.first_name ?? "", lastName: user?.last_name ?? "" };
  const draft = useOldTyped<ProfileForm>("profile", stored);
  const form: ProfileForm = { ...stored, ...draft.typed };
  return { draft, form, preview: usePreview(form.photo ?? null) };
}
