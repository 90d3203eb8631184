/*
 * Draws the head of a space's page: avatar, title, member count, the viewer's role and the menu of
 * actions. Managers can switch it into editing, where the title becomes a field and the avatar a
 * photo picker. The title goes through useTitleEditing and waits for Save, whereas a photo is
 * uploaded or removed at once, so Cancel does not bring the old one back. While a photo uploads, a
 * local preview covers the stored one.
 */
import { useRef, useState, type ReactNode } from "react";
import { PhotoPicker } from "../../chats/group/PhotoPicker.tsx";
import { userAvatarSrc } from "../../conversations/display/conversationAvatars.ts";
import { participantsCountLabel } from "../../conversations/display/conversationTexts.ts";
import { useUserFacts } from "../../conversations/display/userFacts.ts";
import { Avatar } from "../../core/avatars/Avatar.tsx";
import { normalizeProfilePhoto } from "../../core/media/profilePhoto.ts";
import { useTitleEditing } from "../../frame/forms/useTitleEditing.ts";
import { RowMenu } from "../../look/administration/RecordRow.tsx";
import { Button } from "../../look/controls/Button.tsx";
import { IconButton } from "../../look/controls/IconButton.tsx";
import { ArrowLeftGlyph, SignOutGlyph, TrashGlyph } from "../../look/icons/glyphs.ts";
import { MenuItem } from "../../look/overlays/Menu.tsx";
import { useApp } from "../../runtime/context.ts";
import { DeleteSpaceDialog } from "../lifecycle/DeleteSpaceDialog.tsx";
import { handleLeaveSpace } from "../lifecycle/spaceLifecycle.ts";
import { ROLE_NAMES } from "../members/memberRules.ts";
import type { SpaceFacts } from "./useSpaceFacts.ts";

/** `children` are the first items of its menu. */
export function SpaceHead({ facts, children }: { facts: SpaceFacts; children: ReactNode }) {
  // `busy` is also true while there is no snapshot. This matters for the menu: until then `role`
  // reads "member", and an owner would otherwise be offered to leave instead of to delete.
  const { space, members, role, isManager, busy, roster } = facts;
  const app = useApp();
  const { spaceActions } = app.do;
  const me = useUserFacts();
  const [deleting, setDeleting] = useState(false);
  // `stop` serves both the toggle, which reads "Готово" during editing, and the Cancel button;
  // `save` is bound to the Save button alone.
  const { editing, toggleRef, start, stop, save, field } = useTitleEditing(
    space.title,
    spaceActions.handleSaveSpaceTitle,
  );
  const { preview, upload } = usePhotoUpload();
  const titleField = useRef<HTMLInputElement>(null);
  // The preview goes first, so the picked photo is seen before the space's record has changed.
  // Once it is undefined again, the stored photo shows.
  const avatarSrc = preview ?? userAvatarSrc(space, me);

  // Focus has to move before the request: when the photo is gone `avatarSrc` is empty, the button
  // is no longer rendered, and keyboard focus would be lost with it.
  async function removePhoto() {
    // Its button goes with the photo.
    titleField.current?.focus();
    await spaceActions.handleDeleteSpacePhoto();
  }

  // The toggle stays during editing even if the viewer stops being a manager meanwhile, so there
  // is still a way out. The last menu item depends on the role: the owner may delete the space,
  // others may leave it.
  return (
    <header className="pageHead pageHead-place canvas">
      <IconButton icon={ArrowLeftGlyph} label="Назад к списку" onClick={app.do.navigation.closeDetailsPanel} />
      {editing ? (
        <PhotoPicker
          label="Фото пространства"
          kind="space"
          title={space.title}
          src={avatarSrc}
          disabled={busy}
          onFile={(file) => void upload(file)}
        />
      ) : (
        <Avatar kind="space" title={space.title} src={avatarSrc} />
      )}
      <div className="pageTitle">
        {editing ? (
          <input ref={titleField} className="input" aria-label="Название пространства" {...field} />
        ) : (
          <h2>{space.title}</h2>
        )}
        <p>Пространство</p>
        <p>{roster.loaded ? `${participantsCountLabel(members.length)} · ${ROLE_NAMES[role]}` : "…"}</p>
      </div>
      <div className="pageActions">
        {(isManager || editing) && (
          <Button ref={toggleRef} disabled={busy} onClick={editing ? stop : start}>
            {editing ? "Готово" : "Редактировать"}
          </Button>
        )}
        <RowMenu label="Дополнительные действия" menuLabel="Действия пространства" disabled={busy}>
          {children}
          {role === "owner" ? (
            <MenuItem icon={TrashGlyph} danger onSelect={() => setDeleting(true)}>
              Удалить пространство
            </MenuItem>
          ) : (
            <MenuItem icon={SignOutGlyph} danger onSelect={() => void handleLeaveSpace(app, space.id)}>
              Покинуть пространство
            </MenuItem>
          )}
        </RowMenu>
      </div>
      {editing && (
        <div className="buttonRow spaceEditActions">
          {avatarSrc && (
            <Button variant="quiet" className="spacePhotoRemoval" disabled={busy} onClick={() => void removePhoto()}>
              Удалить фото
            </Button>
          )}
          <Button variant="quiet" disabled={busy} onClick={stop}>
            Отмена
          </Button>
          <Button variant="primary" disabled={busy || !field.value.trim()} onClick={save}>
            Сохранить
          </Button>
        </div>
      )}
      {deleting && <DeleteSpaceDialog space={space} onClose={() => setDeleting(false)} />}
    </header>
  );
}

/** The chosen photo shows while it uploads, and no longer: a refused one must not pass for the space's. */
function usePhotoUpload() {
  const { spaceActions } = useApp().do;
  const [preview, setPreview] = useState<string>();

  // Two things run from one promise: the upload, which is handed the photo before it is ready, and
  // the preview, which waits for it here.
  async function upload(file: File) {
    const photo = normalizeProfilePhoto(file);
    // At once: whoever looks elsewhere while the photo is made ready has chosen it all the same.
    const uploading = spaceActions.handleUpdateSpacePhoto(photo);
    // Handling the rejection here keeps a photo that could not be prepared from throwing out of
    // this function; it merely yields no address. Reporting the failure is not done here.
    const address = await photo.then(URL.createObjectURL, () => "");
    // An empty address must become undefined, since `??` in SpaceHead would take an empty string
    // for a preview and hide the stored photo.
    setPreview(address || undefined);
    await uploading;
    setPreview(undefined);
    // An object URL keeps its file in memory until it is revoked. The preview is cleared first, so
    // the avatar is not left pointing at a revoked address.
    URL.revokeObjectURL(address);
  }

  return { preview, upload };
}
