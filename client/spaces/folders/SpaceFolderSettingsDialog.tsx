import { useCallback, useId, useState, type FormEvent } from "react";
import { findSpace } from "../../conversations/list/conversationList.ts";
import type { FolderSettingsTarget } from "../../conversations/spaceFolders/spaceFolders.ts";
import { apiListSpaceFolders } from "../../core/endpoints/spaceFolders.ts";
import { apiGetSpace } from "../../core/endpoints/spaces.ts";
import { retryTransientRequest } from "../../core/requests/retryTransientRequest.ts";
import { useFormRequest } from "../../frame/forms/useFormRequest.ts";
import type { DialogProps } from "../../frame/layout/lazyDialog.tsx";
import { SectionStatus } from "../../look/administration/SectionStatus.tsx";
import { Button, TextButton } from "../../look/controls/Button.tsx";
import { Dialog } from "../../look/overlays/Dialog.tsx";
import { Banner } from "../../look/status/Banner.tsx";
import type { SpaceFolder } from "../../records/folder.ts";
import type { SpaceMember } from "../../records/space.ts";
import { useApp } from "../../runtime/context.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentUserId } from "../../session/login.ts";
import { useServerData } from "../../session/useServerData.ts";
import { FolderFields } from "./FolderFields.tsx";
import { deleteSpaceFolder, useFolderForm } from "./useFolderForm.ts";

interface FolderSettings {
  entry: SpaceFolder | undefined;
  members: readonly SpaceMember[];
  mayManage: boolean;
}

/** Everybody may open it; it is the server's answer that decides who may change anything. */
export function SpaceFolderSettingsDialog({ dialog, onClose }: DialogProps<"space-folder">) {
  const { spaceId, folderId, fromContactCentre } = dialog;
  const app = useApp();
  const read = useCallback(
    (token: string, open: AbortSignal) =>
      retryTransientRequest((signal) => readSettings(app, token, { spaceId, folderId }, signal), open),
    [app, spaceId, folderId],
  );
  const { data: settings, error, retry } = useServerData(read, "Не удалось загрузить настройки папки.");

  const texts = {
    heading: folderId ? "Настройки папки" : "Новая папка в пространстве",
    spaceTitle: findSpace(app, spaceId)?.title ?? "Пространство",
  };
  if (settings) {
    const target = { spaceId, fromContactCentre };
    return <FolderFormDialog {...target} {...settings} {...texts} onClose={onClose} />;
  }
  return (
    <Dialog
      className="spaceFolderDialog"
      title={texts.heading}
      onClose={onClose}
      footer={<Button onClick={onClose}>Закрыть</Button>}
    >
      <p>{texts.spaceTitle}</p>
      <SectionStatus waitingText="Загружаем настройки папки…" error={error} onRetry={retry} />
    </Dialog>
  );
}

interface FormDialogProps extends FolderSettings, FolderSettingsTarget {
  heading: string;
  spaceTitle: string;
  onClose(): void;
}

function FolderFormDialog(props: FormDialogProps) {
  const { spaceId, fromContactCentre, entry, members, mayManage, heading, spaceTitle, onClose } = props;
  const { openSpaceSettings } = useApp().do.spaces;
  const formId = useId();
  const form = useFolderForm(spaceId, entry, "Не удалось сохранить папку.");
  const [confirming, setConfirming] = useState(false);
  const isServiceManaged = entry?.capabilities?.service_managed === true && !fromContactCentre;
  const isEditable = mayManage && !isServiceManaged;

  function submit(event: FormEvent) {
    event.preventDefault();
    if (isEditable) void form.save(onClose);
  }

  function openContactCentre() {
    onClose();
    openSpaceSettings(spaceId, "bridges");
  }

  if (entry && confirming) {
    return <DeleteFolderDialog entry={entry} onBack={() => setConfirming(false)} onClose={onClose} />;
  }
  return (
    <Dialog
      className="spaceFolderDialog"
      title={heading}
      dismissible={!form.saving}
      onClose={onClose}
      footer={
        <>
          {isEditable && entry && (
            <Button
              className="spaceFolderDelete"
              variant="danger"
              disabled={form.saving}
              onClick={() => setConfirming(true)}
            >
              Удалить
            </Button>
          )}
          <Button variant="quiet" disabled={form.saving} onClick={onClose}>
            {isEditable ? "Отмена" : "Закрыть"}
          </Button>
          {isEditable && (
            <Button
              variant="primary"
              type="submit"
              form={formId}
              busy={form.saving}
              disabled={!form.values.title.trim()}
            >
              {entry ? "Сохранить" : "Создать"}
            </Button>
          )}
        </>
      }
    >
      <p>{spaceTitle}</p>
      {form.error && <Banner variant="danger">{form.error}</Banner>}
      {form.isUnconfirmed && (
        <Banner>Результат создания ещё не подтверждён. Нажмите «Создать», чтобы повторить тот же запрос.</Banner>
      )}
      <form id={formId} className="folderForm" onSubmit={submit}>
        <FolderFields form={form} members={members} disabled={!isEditable} />
      </form>
      {!mayManage && <Banner>Управлять папкой могут её создатель, владелец и администраторы пространства.</Banner>}
      {isServiceManaged && (
        <Banner action={mayManage && <TextButton onClick={openContactCentre}>Настройки контакт-центра</TextButton>}>
          Эта папка используется в контакт-центре. Управляйте ей в настройках клиентского сервиса.
        </Banner>
      )}
    </Dialog>
  );
}

function DeleteFolderDialog({ entry, onBack, onClose }: { entry: SpaceFolder; onBack(): void; onClose(): void }) {
  const app = useApp();
  const { saving, error, run } = useFormRequest("Не удалось удалить папку.");
  return (
    <Dialog
      role="alertdialog"
      title="Удалить папку?"
      dismissible={!saving}
      onClose={onClose}
      footer={
        <>
          <Button variant="quiet" disabled={saving} data-autofocus onClick={onBack}>
            Отмена
          </Button>
          <Button
            variant="dangerSolid"
            busy={saving}
            onClick={() => void run(() => deleteSpaceFolder(app, entry).then(onClose))}
          >
            Удалить папку
          </Button>
        </>
      }
    >
      <p>Папка «{entry.folder.title}» будет удалена из пространства. Чаты останутся на месте.</p>
      {error && <Banner variant="danger">{error}</Banner>}
    </Dialog>
  );
}

async function readSettings(
  app: AppRuntime,
  token: string,
  { spaceId, folderId }: FolderSettingsTarget,
  signal: AbortSignal,
): Promise<FolderSettings> {
  async function findEntry(scope?: string) {
    if (!folderId) return undefined;
    const { folders } = await apiListSpaceFolders(token, spaceId, { scope, fresh: true, signal });
    return folders?.find(({ folder }) => folder.id === folderId);
  }
  const [space, managed] = await Promise.all([apiGetSpace(token, spaceId, signal), findEntry("manageable")]);
  // A folder that the user sees but doesn't manage is not gone: it opens for reading.
  const entry = managed ?? (await findEntry());
  if (folderId && !entry) throw new Error("Папка удалена или больше недоступна.");
  const { members = [], current_user_role, capabilities } = space;
  const role = current_user_role ?? members.find(({ user_id }) => user_id === currentUserId(app))?.role;
  const granted = entry ? entry.capabilities?.can_manage_settings : capabilities?.can_create_space_folder;
  return { entry, members, mayManage: granted ?? (role === "owner" || role === "admin") };
}
