/*
 * Lists the public lines of a space and lets an administrator add, edit, hide and reorder them.
 * Reordering by drag or by menu ends in reorderProfileLines, which shows the new order at once
 * through moved, sends it, and then reloads. Hiding a line and reordering share one request state,
 * and while it is saving the row actions are disabled. The editor state comes from the parent and
 * decides whether LineEditor is shown and for which line.
 */
import { useState, type DragEvent } from "react";
import { useFormRequest } from "../../frame/forms/useFormRequest.ts";
import { PageSection } from "../../look/administration/AdminPage.tsx";
import { RecordRow, RowMenu } from "../../look/administration/RecordRow.tsx";
import type { Editor } from "../../look/administration/useEditor.ts";
import { Button } from "../../look/controls/Button.tsx";
import { ArrowUpGlyph, EyeOffGlyph, GripGlyph, PencilGlyph, PlusGlyph } from "../../look/icons/glyphs.ts";
import { MenuItem } from "../../look/overlays/Menu.tsx";
import { Banner } from "../../look/status/Banner.tsx";
import { Chip } from "../../look/status/Chip.tsx";
import { useApp } from "../../runtime/context.ts";
import { currentLogin } from "../../session/login.ts";
import type { Centre } from "./centre.ts";
import { LineEditor } from "./LineEditor.tsx";
import { changeQueues } from "./queueRequests.ts";
import { bridgeQueueFolderTitle, lineTitle, movedLines, publicLines, type Queue } from "./queueRules.ts";

const TEXT = "text/plain";

/** The queues that visitors can write to, in the order in which they see them. */
export function LinesSection({ centre, editor }: { centre: Centre; editor: Editor<Queue> }) {
  const app = useApp();
  const { facts, queues, reload } = centre;
  const { saving, error, run } = useFormRequest("Не удалось изменить порядок линий");
  // Shown at once, until the server's order has been read.
  const [moved, setMoved] = useState<ReadonlyMap<string, number> | null>(null);
  // Kept in state because the browser does not let dragover handlers read the dragged data, and
  // the rows need the id to decide whether they accept a drop.
  const [draggedId, setDraggedId] = useState("");
  // The row that is highlighted as the drop target, or empty when there is none.
  const [targetId, setTargetId] = useState("");
  const { opened } = editor;
  const busy = facts.busy || saving;
  const lines = publicLines(
    queues.map((queue) => {
      // Compared with undefined, not tested for truth, so that an order of 0 still counts. With
      // moved holding a → 2 and b → 1, copies of a and b carry those orders into publicLines,
      // while a queue missing from the map goes in as it is.
      const order = moved?.get(idOf(queue));
      return order === undefined ? queue : { ...queue, settings: { ...queue.settings, public_sort_order: order } };
    }),
  );

  // Turns off public_enabled and leaves the folder and the other settings alone, so the queue can
  // be added to the profile again.
  function removeLineFromPublicProfile(line: Queue) {
    const token = currentLogin(app)?.accessToken;
    if (!token) return;
    void run(async () => {
      // The callback looks at the stored settings: a queue that has no entry there yields an empty
      // list of changes, so nothing is written for it.
      await changeQueues(token, facts.spaceId, (stored) =>
        stored.some(({ space_folder_id }) => space_folder_id === idOf(line))
          ? [[idOf(line), { public_enabled: false }]]
          : [],
      );
      // An editor open on this very line would go on editing something that has left the list, and
      // saving it would make the line public again. An editor for another line stays open.
      if (opened?.target && idOf(opened.target) === idOf(line)) editor.close();
      await reload();
    }, "Не удалось убрать линию из публичного профиля");
  }

  function reorderProfileLines(fromId: string, toId: string) {
    const token = currentLogin(app)?.accessToken;
    const orders = movedLines(lines, fromId, toId);
    // Checked here as well as on the controls, since a drag begun before a save can still be
    // dropped during it. A missing result from movedLines means that there is nothing to move.
    if (!token || !orders || busy) return;
    setMoved(orders);
    void run(async () => {
      try {
        // Sends every entry of the map, not just the dragged line, because one move can shift the
        // numbers of its neighbours. An entry a → 2 becomes the change public_enabled true with
        // public_sort_order 2 for a.
        await changeQueues(token, facts.spaceId, () =>
          Array.from(orders, ([id, order]) => [id, { public_enabled: true, public_sort_order: order }] as const),
        );
      } finally {
        // Runs after a failure too, so that a refused order gives way to the server's. The reload
        // comes before moved is cleared; the other way round, the old order would flash up in
        // between.
        await reload();
        setMoved(null);
      }
    });
  }

  // The drag props for one row, spread onto its RecordRow. Each row is both a source and a target.
  const dragging = (id: string) => ({
    draggable: !busy,
    onDragStart({ dataTransfer }: DragEvent) {
      setDraggedId(id);
      dataTransfer.effectAllowed = "move";
      dataTransfer.setData(TEXT, id);
    },
    onDragOver(event: DragEvent) {
      // Without preventDefault the browser refuses the drop. Returning early therefore rejects a
      // drop on the dragged row itself and drags that did not start in this list.
      if (!draggedId || draggedId === id) return;
      event.preventDefault();
      event.dataTransfer.dropEffect = "move";
      setTargetId(id);
    },
    onDragLeave({ currentTarget, relatedTarget }: DragEvent) {
      // The event also fires when the pointer passes from the row to an element inside it, which
      // must not drop the highlight. The check of targetId keeps a late event from clearing a
      // highlight that another row has already taken.
      if (!(relatedTarget instanceof Node && currentTarget.contains(relatedTarget)) && targetId === id) setTargetId("");
    },
    onDragEnd: endDrag,
    onDrop(event: DragEvent) {
      event.preventDefault();
      // The text data stands in when the state holds no id.
      reorderProfileLines(draggedId || event.dataTransfer.getData(TEXT), id);
      endDrag();
    },
  });

  // Also called on dragend, which fires when a drag is cancelled, so no highlight is left behind.
  function endDrag() {
    setDraggedId("");
    setTargetId("");
  }

  return (
    <PageSection
      title="Линии обращений в профиле"
      hint="Клиентские очереди, доступные из публичного профиля (например: Поддержка, Персональный менеджер, Вопросы трудоустройства). Если профиль открыт внешним пользователям, нужна хотя бы одна линия."
      action={
        !opened && (
          <Button ref={editor.createButton} icon={PlusGlyph} disabled={busy} onClick={() => editor.open()}>
            Добавить линию
          </Button>
        )
      }
    >
      {error && <Banner variant="danger">{error}</Banner>}
      {lines.length === 0 && (
        <Banner variant="warning">
          Добавьте хотя бы одну линию, чтобы публичный профиль был полезен внешним пользователям.
        </Banner>
      )}
      <div className="card recordCard">
        {opened && <LineEditor key={opened.turn} centre={centre} line={opened.target} onClose={editor.close} />}
        {lines.length === 0 && <p className="centreEmpty">Линии в публичном профиле пока не настроены.</p>}
        <ul aria-label="Линии обращений">
          {lines.map((line, index) => (
            <RecordRow
              key={idOf(line)}
              className={idOf(line) === targetId ? "recordRow-dropTarget" : undefined}
              aria-current={(opened?.target && idOf(opened.target) === idOf(line)) || undefined}
              picture={
                <span className="recordGrip">
                  <GripGlyph />
                </span>
              }
              title={
                <>
                  {lineTitle(line)}
                  <Chip>Линия профиля</Chip>
                </>
              }
              lines={<LineFacts line={line} centre={centre} />}
              {...dragging(idOf(line))}
            >
              <RowMenu label={`Действия линии ${lineTitle(line)}`} menuLabel="Действия линии" disabled={busy}>
                <MenuItem icon={PencilGlyph} onSelect={() => editor.open(line)}>
                  Редактировать
                </MenuItem>
                {index > 0 && (
                  <MenuItem
                    icon={ArrowUpGlyph}
                    onSelect={() => reorderProfileLines(idOf(line), idOf(lines[index - 1]))}
                  >
                    Переместить выше
                  </MenuItem>
                )}
                <MenuItem icon={EyeOffGlyph} danger onSelect={() => removeLineFromPublicProfile(line)}>
                  Убрать из профиля
                </MenuItem>
              </RowMenu>
            </RecordRow>
          ))}
        </ul>
      </div>
    </PageSection>
  );
}

/**
 * The small print under a line's title. A missing member list counts as 0 people, and chat is
 * shown as off only when the setting is exactly false, as in the editor.
 */
function LineFacts({ line, centre }: { line: Queue; centre: Centre }) {
  const { folder, member_ids = [] } = line.folder;
  const { public_description, public_chat_enabled, resolved_archive_folder_id } = line.settings;
  return (
    <>
      <small>{public_description || "Описание не задано"}</small>
      <small>
        Очередь: <b>{folder.title}</b> ·{" "}
        {folder.visibility === "strict_members" ? `строгий список: ${member_ids.length}` : "видна всем участникам"}
      </small>
      <small>
        {public_chat_enabled === false ? "чат выключен" : "чат"} · Звонки настраиваются в мостах · Архив:{" "}
        {bridgeQueueFolderTitle(centre.folders, resolved_archive_folder_id)}
      </small>
    </>
  );
}

/**
 * Gives an empty string for a missing queue. Two missing queues would compare as equal, which is
 * why the callers test opened.target before comparing ids.
 */
function idOf(queue: Queue | undefined): string {
  return queue?.folder.folder.id ?? "";
}
