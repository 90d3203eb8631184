import type { SubmitEvent } from "react";
import { Avatar } from "../../core/avatars/Avatar.tsx";
import { PROFILE_PHOTO_TYPES } from "../../core/media/profilePhoto.ts";
import { Button } from "../../look/controls/Button.tsx";
import { TextField } from "../../look/controls/Field.tsx";
import { CameraGlyph } from "../../look/icons/glyphs.ts";
import { Banner } from "../../look/status/Banner.tsx";
import { Card } from "../../look/surfaces/Card.tsx";
import { FileInput } from "../../look/controls/FileInput.tsx";
import { SettingsSection } from "../page/SettingsSection.tsx";
import { useOwnIdentity } from "../../session/useOwnIdentity.ts";
import type { ProfileEditing } from "./useProfileEditing.ts";
import "./profile.css";

export function EditProfile({ editing, onCancel }: { editing: ProfileEditing; onCancel: () => void }) {
  const { form, type, busy, work, error } = editing;
  const { firstName, lastName } = form;
  // Read-only rather than disabled: after a refusal the caret is still in its field.
  const field = { readOnly: busy };

  function submit(event: SubmitEvent) {
    event.preventDefault();
    void editing.save();
  }

  return (
    <>
      {error && <Banner variant="danger">{error}</Banner>}
      <OwnPhoto editing={editing} />
      <SettingsSection title="Как вас будут видеть другие">
        <form className="profileNames" onSubmit={submit}>
          <TextField
            {...field}
            label="Имя"
            placeholder="Анна"
            autoComplete="given-name"
            value={firstName}
            onChange={({ target }) => type({ firstName: target.value })}
          />
          <TextField
            {...field}
            label="Фамилия"
            placeholder="Иванова"
            autoComplete="family-name"
            value={lastName}
            onChange={({ target }) => type({ lastName: target.value })}
          />
          <div className="settingsActions">
            <Button
              type="submit"
              variant="primary"
              busy={work === "saving"}
              disabled={busy || !firstName.trim() || !lastName.trim()}
            >
              {work === "saving" ? "Сохраняем…" : "Сохранить профиль"}
            </Button>
            <Button variant="quiet" disabled={busy} onClick={onCancel}>
              Отмена
            </Button>
            {editing.unsavedMark}
          </div>
        </form>
      </SettingsSection>
    </>
  );
}

function OwnPhoto({ editing }: { editing: ProfileEditing }) {
  const { preview, busy, work, choosePhoto, removePhoto } = editing;
  const { displayName, photoSrc } = useOwnIdentity();
  const shownSrc = preview ?? photoSrc;
  return (
    <Card className="settingsCard ownPhoto">
      <label>
        <Avatar kind="dm" title={displayName} src={shownSrc} />
        <span className="ownPhotoMark">
          <CameraGlyph size="small" />
        </span>
        <FileInput label="Изменить фото профиля" accept={PROFILE_PHOTO_TYPES} disabled={busy} onFile={choosePhoto} />
      </label>
      <p role="status">{work === "preparingPhoto" ? "Готовим фото…" : "Нажмите на фото, чтобы изменить его"}</p>
      {shownSrc && (
        <Button variant="quiet" size="small" disabled={busy} onClick={removePhoto}>
          Удалить фото
        </Button>
      )}
    </Card>
  );
}
