import { mediaUrl, withAvatarVersion } from "../../../core/media/mediaUrl.ts";
import { PROFILE_PHOTO_TYPES } from "../../../core/media/profilePhoto.ts";
import { TextField } from "../../../look/controls/Field.tsx";
import { FileInput } from "../../../look/controls/FileInput.tsx";
import { CameraGlyph } from "../../../look/icons/glyphs.ts";
import { useApp, useSlice } from "../../../runtime/context.ts";
import { statusLine } from "../../../frame/status/statusLine.ts";
import { type ProfileForm, useProfileForm } from "../../profileForm/useProfileForm.ts";
import { sessionState } from "../../sessionState.ts";
import { StepButton, StepForm, SubmitButton } from "./StepForm.tsx";

export function ProfileStep() {
  const app = useApp();
  const { form, type, setPhoto, preview, forget } = useProfileForm();
  const { firstName, lastName } = form;
  const savedPhoto = useSlice(sessionState, ({ session }) =>
    withAvatarVersion(mediaUrl(session?.user.avatar_url, session?.accessToken), session?.user.avatar_version),
  );
  const photo = preview ?? savedPhoto;
  // What is changed while it is being saved would be lost with this step.
  const busy = useSlice(statusLine, (line) => line.busy);

  async function save(wanted: ProfileForm) {
    if (await app.do.profileForm.saveProfile(wanted)) forget();
  }

  return (
    <StepForm step="profile" heading="Ваш профиль" onSubmit={() => save(form)}>
      <div className="signInPhotoRow">
        <label className="signInPhoto">
          {photo ? (
            <img src={photo} alt="" />
          ) : (
            <>
              <CameraGlyph />
              Фото
            </>
          )}
          <FileInput
            label="Добавить фото профиля"
            accept={PROFILE_PHOTO_TYPES}
            disabled={busy}
            onFile={(file) => void app.do.profileForm.setProfilePhotoDraft(file, setPhoto)}
          />
        </label>
        <div>
          <strong>Завершите профиль</strong>
          <p>Имя и фамилия обязательны. Фото можно добавить сейчас или позже.</p>
        </div>
      </div>
      <TextField
        label="Имя"
        autoComplete="given-name"
        placeholder="Анна"
        readOnly={busy}
        value={firstName}
        onChange={(event) => type({ firstName: event.target.value })}
      />
      <TextField
        label="Фамилия"
        autoComplete="family-name"
        placeholder="Иванова"
        readOnly={busy}
        value={lastName}
        onChange={(event) => type({ lastName: event.target.value })}
      />
      <div className="signInActions">
        <SubmitButton>Продолжить</SubmitButton>
        <StepButton variant="quiet" size="large" onClick={() => save({ firstName, lastName })}>
          Без фото
        </StepButton>
        <StepButton variant="quiet" size="large" onClick={app.do.leaving.leaveAccount}>
          Выйти из аккаунта
        </StepButton>
      </div>
    </StepForm>
  );
}
