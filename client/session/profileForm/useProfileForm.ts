import { useState } from "react";
import { usePreview } from "../../core/media/usePreview.ts";
import { useTyped } from "../../frame/forms/useTyped.ts";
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
  const { typed, type, forget: forgetNames, unsavedMark } = useTyped<Omit<ProfileForm, "photo">>("profile");
  const [photo, setPhoto] = useState<File>();
  const form: ProfileForm = {
    firstName: user?.first_name ?? "",
    lastName: user?.last_name ?? "",
    ...typed,
    photo,
  };

  function forget() {
    forgetNames();
    setPhoto(undefined);
  }

  return { form, type, setPhoto, preview: usePreview(photo ?? null), forget, unsavedMark };
}
