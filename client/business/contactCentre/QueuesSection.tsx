import { useUserFacts } from "../../conversations/display/userFacts.ts";
import { isShownInChatLists } from "../../conversations/list/sidebarFilterRules.ts";
import { useFormRequest } from "../../frame/forms/useFormRequest.ts";
import { PageSection } from "../../look/administration/AdminPage.tsx";
import { RecordRow, RowMenu } from "../../look/administration/RecordRow.tsx";
import type { Editor } from "../../look/administration/useEditor.ts";
import { Button } from "../../look/controls/Button.tsx";
import { ArchiveGlyph, PencilGlyph, PlusGlyph, QueueGlyph, TrashGlyph } from "../../look/icons/glyphs.ts";
import { MenuItem } from "../../look/overlays/Menu.tsx";
import { askToConfirm } from "../../look/overlays/questions.tsx";
import { countOf } from "../../look/plural.ts";
import { Banner } from "../../look/status/Banner.tsx";
import { Chip } from "../../look/status/Chip.tsx";
import { seesFolder, type SpaceFolder } from "../../records/folder.ts";
import type { ServiceBridge } from "../../records/serviceBridge.ts";
import { useApp } from "../../runtime/context.ts";
import { loginSignal } from "../../session/login.ts";
import { deleteSpaceFolder } from "../../spaces/folders/useFolderForm.ts";
import { queueBridgeSummaryText } from "../bridges/bridgeTexts.ts";
import type { Centre } from "./centre.ts";
import { QueueEditor } from "./QueueEditor.tsx";
import {
  AUTOCLOSE_MINUTES,
  centreFolders,
  bridgeQueueFolderTitle,
  FIRST_RESPONSE_MINUTES,
  RESOLUTION_MINUTES,
  type CentreFolder,
  type Queue,
} from "./queueRules.ts";

const OPEN_REQUESTS = ["открытое обращение", "открытых обращения", "открытых обращений"] as const;

export function QueuesSection({ centre, editor }: { centre: Centre; editor: Editor<Queue> }) {
  const app = useApp();
  const { facts, folders, queues, bridges } = centre;
  const deletion = useFormRequest("Не удалось удалить папку пространства");
  const busy = facts.busy || deletion.saving;
  const rows = centreFolders(folders, queues);
  const { opened } = editor;

  function edit({ folder }: SpaceFolder) {
    const queue = queues.find((one) => one.folder.folder.id === folder.id);
    if (queue) return editor.open(queue);
    const target = { spaceId: facts.spaceId, folderId: folder.id, fromContactCentre: true };
    app.do.navigation.showDialog({ type: "space-folder", ...target });
  }

  async function remove({ folder, settings }: CentreFolder) {
    const open = folder.conversations?.filter((chat) => chat.service_state?.status === "open").length ?? 0;
    const isConfirmed = await askToConfirm({
      title: `Удалить ${settings ? "очередь" : "папку"} «${folder.folder.title}»?`,
      text: open > 0 ? `В ней ${countOf(open, OPEN_REQUESTS)}.` : undefined,
      confirmLabel: "Удалить",
      danger: true,
      signal: loginSignal(app),
    });
    if (!isConfirmed) return;
    await deletion.run(async () => {
      await deleteSpaceFolder(app, folder);
      if (opened?.target?.folder.folder.id === folder.folder.id) editor.close();
      await centre.reload();
    });
  }

  return (
    <PageSection
      title="Клиентские очереди (папки)"
      hint="Папки пространства, которые используются как очереди клиентских обращений."
      action={
        !opened && (
          <Button ref={editor.createButton} icon={PlusGlyph} disabled={busy} onClick={() => editor.open()}>
            Создать очередь
          </Button>
        )
      }
    >
      {deletion.error && <Banner variant="danger">{deletion.error}</Banner>}
      {rows.length === 0 && !opened && <Banner icon={QueueGlyph}>Клиентские очереди пока не настроены.</Banner>}
      {(rows.length > 0 || opened) && (
        <div className="card recordCard">
          {opened && <QueueEditor key={opened.turn} centre={centre} queue={opened.target} onClose={editor.close} />}
          <ul aria-label="Клиентские очереди">
            {rows.map((row) => (
              <QueueRow
                key={row.folder.folder.id}
                row={row}
                folders={folders}
                bridges={bridges}
                isOpened={row.folder.folder.id === opened?.target?.folder.folder.id}
                busy={busy}
                onEdit={() => edit(row.folder)}
                onDelete={() => void remove(row)}
              />
            ))}
          </ul>
        </div>
      )}
    </PageSection>
  );
}

interface QueueRowProps {
  row: CentreFolder;
  folders: readonly SpaceFolder[];
  bridges: readonly ServiceBridge[] | null;
  isOpened: boolean;
  busy: boolean;
  onEdit(): void;
  onDelete(): void;
}

function QueueRow({ row, folders, bridges, isOpened, busy, onEdit, onDelete }: QueueRowProps) {
  const { userId, hideThreadsFromChatLists } = useUserFacts();
  const { settings, archiveOf } = row;
  const { folder, member_ids = [], conversations = [] } = row.folder;
  const chats = conversations.filter((chat) => isShownInChatLists(chat, hideThreadsFromChatLists));
  const Icon = settings ? QueueGlyph : ArchiveGlyph;
  return (
    <RecordRow
      className="centreRow"
      aria-current={isOpened || undefined}
      picture={
        <span className="listRowIcon">
          <Icon />
        </span>
      }
      title={
        <>
          {folder.title}
          {settings && <Chip variant="accent">Клиентская очередь</Chip>}
          {archiveOf.length > 0 && <Chip>Архив</Chip>}
        </>
      }
      lines={
        <>
          <small>
            {folder.visibility === "strict_members"
              ? `Строгий список: ${member_ids.length}`
              : "Видна всем участникам пространства"}
          </small>
          <small>
            <b>
              {seesFolder(row.folder, userId) ? countOf(chats.length, ["чат", "чата", "чатов"]) : "Чаты вам не видны"}
            </b>
            {settings &&
              ` · SLA ${settings.sla_first_response_minutes || FIRST_RESPONSE_MINUTES}/${settings.sla_resolution_minutes || RESOLUTION_MINUTES} мин · автозакрытие ${settings.autoclose_inactivity_minutes || AUTOCLOSE_MINUTES} мин`}
          </small>
          {settings && <small>Подключения: {bridges ? queueBridgeSummaryText(bridges, folder.id) : "…"}</small>}
          {settings && (
            <small>
              Архив:{" "}
              {settings.resolved_archive_folder_id ? (
                bridgeQueueFolderTitle(folders, settings.resolved_archive_folder_id)
              ) : (
                <span className="recordMissing">не выбран</span>
              )}
            </small>
          )}
          {archiveOf.length > 0 && <small>Архив для: {archiveOf.join(", ")}</small>}
        </>
      }
    >
      <RowMenu label={`Действия очереди ${folder.title}`} menuLabel="Действия очереди" disabled={busy}>
        <MenuItem icon={PencilGlyph} onSelect={onEdit}>
          Редактировать
        </MenuItem>
        <MenuItem icon={TrashGlyph} danger onSelect={onDelete}>
          Удалить
        </MenuItem>
      </RowMenu>
    </RecordRow>
  );
}
