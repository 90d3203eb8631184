import { useEffect, useState, type FormEvent } from "react";
import { useFormRequest } from "../../chats/details/useFormRequest.ts";
import { useViewer } from "../../conversations/display/viewer.ts";
import { isShownInChatLists } from "../../conversations/list/sidebarFilterRules.ts";
import { deletedFolderIds } from "../../conversations/spaceFolders/spaceFolderLoading.ts";
import { spaceFolders } from "../../conversations/spaceFolders/spaceFolders.ts";
import { SPACE_FOLDERS_TAB_ENABLED } from "../../core/config/buildSettings.ts";
import { apiListSpaceFolders } from "../../core/endpoints/startReads.ts";
import { describeFailure } from "../../core/requests/networkErrors.ts";
import { retryTransientRequest } from "../../core/requests/retryTransientRequest.ts";
import { PageSection } from "../../look/administration/AdminPage.tsx";
import { RecordRow, RowMenu } from "../../look/administration/RecordRow.tsx";
import { SectionStatus } from "../../look/administration/SectionStatus.tsx";
import { Button } from "../../look/controls/Button.tsx";
import { FolderGlyph, PencilGlyph, PlusGlyph, TrashGlyph } from "../../look/icons/glyphs.ts";
import { MenuItem } from "../../look/overlays/Menu.tsx";
import { countOf } from "../../look/plural.ts";
import { Banner } from "../../look/status/Banner.tsx";
import type { SpaceFolder } from "../../records/folder.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import { defineSlice } from "../../runtime/slice.ts";
import { currentLogin } from "../../session/login.ts";
import type { SpaceTab } from "../page/SpaceTab.ts";
import type { SpaceFacts } from "../page/useSpaceFacts.ts";
import { FolderFields } from "./FolderFields.tsx";
import { deleteSpaceFolder, useFolderForm } from "./useFolderForm.ts";

export const foldersTab: SpaceTab = {
  id: "folders",
  label: "Папки",
  isOffered: () => SPACE_FOLDERS_TAB_ENABLED,
  Count: FolderCount,
  Section: FoldersSection,
};

const UNCONFIRMED = "Результат создания ещё не подтверждён. Повторите создание с теми же параметрами.";

/** How many the tab has found that the user manages without seeing them. */
const unseenFolders = defineSlice("unseenSpaceFolders", "account", () => ({ spaceId: "", count: 0 }));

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
      {(error || !entries) && (
        <SectionStatus waitingText="Загружаем папки…" error={error} retryLabel="Повторить" onRetry={retry} />
      )}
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
  const { hideThreadsFromChatLists } = useViewer();
  const { folder, member_ids = [], conversations = [], capabilities } = entry;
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
      title={folder.title}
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
        <Button variant="quiet" disabled={form.isLocked} onClick={onClose}>
          Отмена
        </Button>
        <Button variant="primary" type="submit" busy={form.saving} disabled={!form.values.title.trim()}>
          {entry ? "Сохранить" : "Создать папку"}
        </Button>
      </div>
    </form>
  );
}

/** Those that the user sees, then those that they only manage. Read again whenever the folders may have changed. */
function useFolderEntries(spaceId: string) {
  const app = useApp();
  const revision = useSlice(spaceFolders, (state) => state.revision);
  const [entries, setEntries] = useState<SpaceFolder[] | null>(null);
  const [error, setError] = useState("");
  const [attempt, setAttempt] = useState(0);

  useEffect(() => {
    const token = currentLogin(app)?.accessToken ?? "";
    const shown = new AbortController();
    const read = (scope?: string) =>
      retryTransientRequest(
        (signal) => apiListSpaceFolders(token, spaceId, { scope, fresh: true, signal }),
        shown.signal,
      );
    Promise.all([read(), read("manageable")]).then(
      (lists) => {
        if (shown.signal.aborted) return;
        const all = lists.flatMap(({ folders }) => folders ?? []);
        const byId = new Map(all.map((entry) => [entry.folder.id, entry]));
        setEntries([...byId.values()]);
        app.slice(unseenFolders).set({ spaceId, count: byId.size - (lists[0].folders?.length ?? 0) });
        setError("");
      },
      (failure: unknown) =>
        shown.signal.aborted || setError(describeFailure(failure, "Не удалось загрузить папки пространства")),
    );
    return () => shown.abort();
  }, [app, spaceId, revision, attempt]);

  function retry() {
    setError("");
    setAttempt(attempt + 1);
  }

  return { entries: entries?.filter(({ folder }) => !app.resource(deletedFolderIds).has(folder.id)), error, retry };
}
