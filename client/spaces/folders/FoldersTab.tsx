import { useState, type FormEvent } from "react";
import { useUserFacts } from "../../conversations/display/userFacts.ts";
import { isShownInChatLists } from "../../conversations/list/sidebarFilterRules.ts";
import { serviceQueues } from "../../conversations/serviceQueues/serviceQueues.ts";
import { spaceFolders } from "../../conversations/spaceFolders/spaceFolders.ts";
import { SPACE_FOLDERS_TAB_ENABLED } from "../../core/config/buildSettings.ts";
import { useFormRequest } from "../../frame/forms/useFormRequest.ts";
import { PageSection } from "../../look/administration/AdminPage.tsx";
import { RecordRow, RowMenu } from "../../look/administration/RecordRow.tsx";
import { SectionStatus } from "../../look/administration/SectionStatus.tsx";
import { Button } from "../../look/controls/Button.tsx";
import { FolderGlyph, PencilGlyph, PlusGlyph, TrashGlyph } from "../../look/icons/glyphs.ts";
import { MenuItem } from "../../look/overlays/Menu.tsx";
import { countOf } from "../../look/plural.ts";
import { Banner } from "../../look/status/Banner.tsx";
import { Chip } from "../../look/status/Chip.tsx";
import type { SpaceFolder } from "../../records/folder.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import type { SpaceTab } from "../page/SpaceTab.ts";
import type { SpaceFacts } from "../page/useSpaceFacts.ts";
import { FolderFields } from "./FolderFields.tsx";
import { unseenFolders, useFolderEntries } from "./useFolderEntries.ts";
import { deleteSpaceFolder, useFolderForm } from "./useFolderForm.ts";

export const foldersTab: SpaceTab = {
  id: "folders",
  label: "Папки",
  isOffered: () => SPACE_FOLDERS_TAB_ENABLED,
  Count: FolderCount,
  Section: FoldersSection,
};

const UNCONFIRMED = "Результат создания ещё не подтверждён. Повторите создание с теми же параметрами.";

function FolderCount({ spaceId }: SpaceFacts) {
  const seen = useSlice(spaceFolders, ({ folders }) => folders.filter((folder) => folder.spaceId === spaceId).length);
  return seen + useSlice(unseenFolders, (unseen) => (unseen.spaceId === spaceId ? unseen.count : 0));
}

function FoldersSection(facts: SpaceFacts) {
  const app = useApp();
  const { entries, error, retry } = useFolderEntries(facts.spaceId);
  const [editor, setEditor] = useState<{ entry?: SpaceFolder } | null>(null);
  const deletion = useFormRequest("Не удалось удалить папку пространства");
  const busy = facts.busy || deletion.saving;
  return (
    <PageSection
      title="Папки пространства"
      hint="Общие папки для чатов пространства. Видимость папки не дает доступ к самим чатам."
      action={
        facts.canCreateSpaceFolder &&
        !editor && (
          <Button variant="primary" icon={PlusGlyph} disabled={busy} onClick={() => setEditor({})}>
            Создать папку
          </Button>
        )
      }
    >
      {(error || !entries) && <SectionStatus waitingText="Загружаем папки…" error={error} onRetry={retry} />}
      {deletion.error && !editor && <Banner variant="danger">{deletion.error}</Banner>}
      {editor && <FolderEditor facts={facts} entry={editor.entry} onClose={() => setEditor(null)} />}
      {!editor && entries?.length === 0 && (
        <Banner icon={FolderGlyph}>В этом пространстве пока нет общих папок.</Banner>
      )}
      {!editor && entries && entries.length > 0 && (
        <ul className="card recordCard" aria-label="Папки пространства">
          {entries.map((entry) => (
            <FolderRow
              key={entry.folder.id}
              entry={entry}
              isManager={facts.isManager}
              busy={busy}
              onEdit={() => setEditor({ entry })}
              onDelete={() => void deletion.run(() => deleteSpaceFolder(app, entry))}
            />
          ))}
        </ul>
      )}
    </PageSection>
  );
}

interface FolderRowProps {
  entry: SpaceFolder;
  isManager: boolean;
  busy: boolean;
  onEdit(): void;
  onDelete(): void;
}

function FolderRow({ entry, isManager, busy, onEdit, onDelete }: FolderRowProps) {
  const { hideThreadsFromChatLists } = useUserFacts();
  const { folder, member_ids = [], conversations = [], capabilities } = entry;
  const queueArchives = useSlice(serviceQueues, ({ archives }) => archives);
  const chats = conversations.filter((chat) => isShownInChatLists(chat, hideThreadsFromChatLists));
  const mayManage = capabilities?.can_manage_settings ?? isManager;
  const visibility =
    folder.visibility === "strict_members"
      ? `Строгий список: ${member_ids.length}`
      : "Видна всем участникам пространства";
  return (
    <RecordRow
      picture={
        <span className="listRowIcon">
          <FolderGlyph />
        </span>
      }
      title={
        <>
          {folder.title}
          {queueArchives.has(folder.id) && <Chip variant="accent">Клиентская очередь</Chip>}
          {[...queueArchives.values()].includes(folder.id) && <Chip>Архив</Chip>}
        </>
      }
      lines={
        <>
          <small>
            {visibility} · {countOf(chats.length, ["чат", "чата", "чатов"])}
          </small>
          {mayManage && capabilities?.service_managed && (
            <small>Перейдите в настройки клиентского сервиса для управления папкой</small>
          )}
        </>
      }
    >
      {mayManage && !capabilities?.service_managed && (
        <RowMenu label={`Действия папки ${folder.title}`} disabled={busy}>
          <MenuItem icon={PencilGlyph} onSelect={onEdit}>
            Редактировать
          </MenuItem>
          {(capabilities?.can_delete ?? isManager) && (
            <MenuItem icon={TrashGlyph} danger onSelect={onDelete}>
              Удалить
            </MenuItem>
          )}
        </RowMenu>
      )}
    </RecordRow>
  );
}

function FolderEditor({ facts, entry, onClose }: { facts: SpaceFacts; entry?: SpaceFolder; onClose(): void }) {
  const form = useFolderForm(facts.spaceId, entry, "Не удалось сохранить папку пространства");

  function submit(event: FormEvent) {
    event.preventDefault();
    void form.save(onClose);
  }

  return (
    <form className="card formCard" aria-label={entry ? "Настройки папки" : "Новая папка"} onSubmit={submit}>
      <FolderFields form={form} members={facts.members} titleHint={form.isUnconfirmed ? UNCONFIRMED : undefined} />
      {form.error && <Banner variant="danger">{form.error}</Banner>}
      <div className="buttonRow buttonRow-end">
        <Button variant="quiet" disabled={form.saving} onClick={onClose}>
          Отмена
        </Button>
        <Button variant="primary" type="submit" busy={form.saving} disabled={!form.values.title.trim()}>
          {entry ? "Сохранить" : "Создать папку"}
        </Button>
      </div>
    </form>
  );
}
