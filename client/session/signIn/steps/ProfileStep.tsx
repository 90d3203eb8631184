import { mediaUrl, withAvatarVersion } from "../../../core/media/mediaUrl.ts";
import { PROFILE_PHOTO_TYPES } from "../../../core/media/profilePhoto.ts";
import { TextField } from "../../../look/controls/Field.tsx";
import { FileInput } from "../../../look/controls/FileInput.tsx";
import { CameraGlyph } from "../../../look/icons/glyphs.ts";
import { useApp, useSlice } from "../../../runtime/context.ts";
import { namesInForm, profileForm } from "../../profileForm/profileForm.ts";
import { sessionState } from "../../sessionState.ts";
import { StepButton, StepForm, SubmitButton } from "./StepForm.tsx";

export function ProfileStep() {
  const app = useApp();
  const form = useSlice(profileForm, (state) => state);
  const { firstName, lastName } = namesInForm(
    form,
    useSlice(sessionState, ({ session }) => session?.user),
  );
  const savedPhoto = useSlice(sessionState, ({ session }) =>
    withAvatarVersion(mediaUrl(session?.user.avatar_url, session?.accessToken), session?.user.avatar_version),
  );
  const photo = form.avatarDraft?.previewUrl ?? savedPhoto;

  return (
    <StepForm step="profile" heading="Ваш профиль" onSubmit={() => app.do.profileForm.saveProfile()}>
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
            onFile={(file) => void app.do.profileForm.setProfilePhotoDraft(file)}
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
        value={firstName}
        onChange={(event) => app.slice(profileForm).set({ firstNameInput: event.target.value })}
      />
      <TextField
        label="Фамилия"
        autoComplete="family-name"
        placeholder="Иванова"
        value={lastName}
        onChange={(event) => app.slice(profileForm).set({ lastNameInput: event.target.value })}
      />
      <div className="signInActions">
        <SubmitButton>Продолжить</SubmitButton>
        <StepButton variant="quiet" size="large" onClick={() => app.do.profileForm.saveProfile({ skipPhoto: true })}>
          Без фото
        </StepButton>
        <StepButton variant="quiet" size="large" onClick={app.do.leaving.leaveAccount}>
          Выйти из аккаунта
        </StepButton>
      </div>
    </StepForm>
  );
}
