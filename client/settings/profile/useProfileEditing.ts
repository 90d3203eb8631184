import { useFormRequest } from "../../frame/forms/useFormRequest.ts";
import { statusLine } from "../../frame/status/statusLine.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { useProfileForm } from "../../session/profileForm/useProfileForm.ts";
import { settingsBusy } from "../saveSetting.ts";

export type ProfileEditing = ReturnType<typeof useProfileEditing>;

/** The frame holds this rather than the form: its way back is closed while the form is at work. */
export function useProfileEditing(onSaved: () => void) {
  const app = useApp();
  const { form, type, setPhoto, preview, forget, unsavedMark } = useProfileForm();
  const saving = useFormRequest("Не удалось сохранить профиль");
  const preparing = useFormRequest("Не удалось подготовить фото. Попробуйте другое изображение.");
  const work = saving.saving ? "saving" : preparing.saving ? "preparingPhoto" : null;
  const shellBusy = useSlice(statusLine, (line) => line.busy);
  const removingPhoto = useSlice(settingsBusy, (busy) => busy.photoBusy);

  async function saveAndLeave() {
    if (!(await app.do.profileForm.saveProfile(form, { stayOpen: true }))) return;
    forget();
    onSaved();
  }

  return {
    form,
    preview,
    unsavedMark,
    type,
    work,
    error: saving.error || preparing.error,
    busy: work !== null || shellBusy || removingPhoto,
    save: () => saving.run(saveAndLeave),
    choosePhoto: (file: File) => preparing.run(() => app.do.profileForm.setProfilePhotoDraft(file, setPhoto)),
    /** The chosen one while there is one, else the saved one. */
    removePhoto: () => (form.photo ? setPhoto(undefined) : void app.do.settings.removeProfilePhoto()),
    discard() {
      forget();
      app.do.status.setErrorText("");
    },
  };
}
