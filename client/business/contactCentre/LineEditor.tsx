/*
 * Edits the public side of a client queue: title, description, chat and place in the list. Each
 * field shows what was typed, or else the stored value, so untouched fields follow a reload.
 * Saving first makes sure that there is a folder, then writes the settings under its id, reloads
 * the centre and closes. The draft outlives a failed save and is dropped on closing.
 */
import type { FormEvent } from "react";
import { useFormRequest } from "../../frame/forms/useFormRequest.ts";
import { useTyped } from "../../frame/forms/useTyped.ts";
import { InputRow, OptionsRow } from "../../look/administration/FormRow.tsx";
import { bringIntoView } from "../../look/administration/useEditor.ts";
import { Button } from "../../look/controls/Button.tsx";
import { Switch } from "../../look/controls/Choice.tsx";
import { Banner } from "../../look/status/Banner.tsx";
import { useApp } from "../../runtime/context.ts";
import { currentLogin } from "../../session/login.ts";
import type { Centre } from "./centre.ts";
import { changeQueues, makeFolder } from "./queueRequests.ts";
import { lineOrder, lineTitle, type Queue } from "./queueRules.ts";

interface LineForm {
  /**
   * Empty means that saving has to make a folder first.
   */
  readonly queueId: string;
  readonly title: string;
  readonly description: string;
  /**
   * Starts as on unless the stored setting is exactly false, so a queue without the setting has
   * chat.
   */
  readonly hasChat: boolean;
}

/** How a queue appears in the public profile. Without a line it adds a queue to the profile, or makes one for it. */
export function LineEditor({ centre, line, onClose }: { centre: Centre; line?: Queue; onClose(): void }) {
  const { facts, queues, reload } = centre;
  const { spaceId } = facts;
  const app = useApp();
  const lineId = line?.folder.folder.id ?? "";
  // The list may have been reloaded since the editor was opened, so its record goes before the one
  // passed in. The latter serves when the queue is no longer listed.
  const stored = queues.find(({ folder }) => folder.folder.id === lineId) ?? line;
  // Keyed by space and line, which keeps the drafts of different lines apart. A new line uses the
  // key with an empty last part.
  const { typed, type, forget, unsavedMark } = useTyped<LineForm>(`line:${spaceId}:${lineId}`);
  const {
    queueId = lineId,
    title = stored ? lineTitle(stored) : "",
    description = stored?.settings.public_description ?? "",
    hasChat = stored?.settings.public_chat_enabled !== false,
  } = typed;
  const { saving, error, run } = useFormRequest("Не удалось сохранить линию обращений");
  // A chosen queue is enough, since a blank title falls back to the folder's own. A new one needs
  // a title because the folder is named after it.
  const isComplete = Boolean(queueId || title.trim());
  // An id that is not listed gives an empty string, so going back to the option for a new line
  // clears the title field.
  const folderTitleOf = (id: string) => queues.find(({ folder }) => folder.folder.id === id)?.folder.folder.title ?? "";

  function close() {
    forget();
    onClose();
  }

  function saveProfileLine(event: FormEvent) {
    event.preventDefault();
    const token = currentLogin(app)?.accessToken;
    if (!token || !isComplete) return;
    void run(async () => {
      const name = title.trim();
      const id = queueId || (await makeFolder(token, spaceId, { title: name, visibility: "all_space_members" }));
      // A save that fails from here on has its folder already.
      type({ queueId: id });
      // The sort order is worked out from the settings handed to the callback, not from the queues
      // on the page. With the title left blank for a folder called "Sales", public_title becomes
      // "Sales".
      await changeQueues(token, spaceId, (held) => [
        [
          id,
          {
            public_enabled: true,
            public_title: name || folderTitleOf(id),
            public_description: description.trim(),
            public_chat_enabled: hasChat,
            public_sort_order: lineOrder(held, id),
          },
        ],
      ]);
      // Closing forgets the draft, so it waits for the reload. If either request rejects, the form
      // stays open with what was typed.
      await reload();
      close();
    });
  }

  return (
    <form
      ref={bringIntoView}
      className="inlineEditor inlineEditor-opened"
      aria-label={line ? "Линия обращений" : "Новая линия обращений"}
      onSubmit={saveProfileLine}
    >
      {!line && (
        <OptionsRow
          label="Очередь"
          autoFocus
          value={queueId}
          disabled={saving}
          onChange={({ target }) => type({ queueId: target.value, title: folderTitleOf(target.value) })}
        >
          <option value="">Создать новую линию</option>
          {queues
            .filter(({ settings }) => !settings.public_enabled)
            .map(({ folder }) => (
              <option key={folder.folder.id} value={folder.folder.id}>
                {folder.folder.title}
              </option>
            ))}
        </OptionsRow>
      )}
      <InputRow
        label="Название в профиле"
        placeholder="Поддержка"
        autoComplete="off"
        autoFocus={Boolean(line)}
        value={title}
        disabled={saving}
        onChange={({ target }) => type({ title: target.value })}
      />
      <InputRow
        label="Описание в профиле"
        placeholder="Коротко объясните, с чем сюда обращаться"
        autoComplete="off"
        value={description}
        disabled={saving}
        onChange={({ target }) => type({ description: target.value })}
      />
      <Switch label="Чат" checked={hasChat} disabled={saving} onChange={(checked) => type({ hasChat: checked })} />
      {error && <Banner variant="danger">{error}</Banner>}
      <div className="buttonRow buttonRow-end">
        {line && unsavedMark}
        <Button variant="quiet" disabled={saving} onClick={close}>
          Отмена
        </Button>
        <Button variant="primary" type="submit" busy={saving} disabled={facts.busy || !isComplete}>
          {line ? "Сохранить линию" : "Добавить линию"}
        </Button>
      </div>
    </form>
  );
}
