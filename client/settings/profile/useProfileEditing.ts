import { useState } from "react";
import { useKeptPhoto } from "../../conversations/drafts/useKeptPhoto.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { useProfileForm } from "../../session/profileForm/useProfileForm.ts";
import { statusLine } from "../../frame/status/statusLine.ts";
import { settingsBusy } from "../saveSetting.ts";

export type ProfileEditing = ReturnType<typeof useProfileEditing>;

/** The frame holds this rather than the form: its way back is closed while the form is at work. */
export function useProfileEditing(onSaved: () => void) {
  const app = useApp();
  const { draft, form, preview } = useProfileForm();
  const keptPhoto = useKeptPhoto(draft);
  const [work, setWork] = useState<"saving" | "preparingPhoto" | null>(null);
  const [error, setError] = useState("");
  const shellBusy = useSlice(statusLine, (line) => line.busy);
  const removingPhoto = useSlice(settingsBusy, (busy) => busy.photoBusy);

  async function run(kind: NonNullable<typeof work>, task: () => Promise<void>, failureText: string) {
    setWork(kind);
    setError("");
    try {
      await task();
    } catch (failure) {
      console.error(`[profile] ${kind} failed`, failure);
      setError(failureText);
    }
    setWork(null);
  }

  async function saveAndLeave() {
    if (!(await app.do.profileForm.saveProfile(form, { stayOpen: true }))) return;
    keptPhoto.forget();
    onSaved();
  }

  return {
    form,
    preview,
    type: draft.type,
    work,
    error,
    busy: work !== null || shellBusy || removingPhoto,
    save: () => run("saving", saveAndLeave, "Не удалось сохранить профиль. Попробуйте ещё раз."),
    choosePhoto: (file: File) =>
      run(
        "preparingPhoto",
        () => app.do.profileForm.setProfilePhotoDraft(file, keptPhoto.choose),
        "Не удалось подготовить фото. Попробуйте другое изображение.",
      ),
    /** The chosen one while there is one, else the saved one. */
    removePhoto: () => (form.photo ? keptPhoto.drop() : void app.do.settings.removeProfilePhoto()),
    discard() {
      setError("");
      keptPhoto.forget();
      app.do.status.setErrorText("");
    },
  };
}
