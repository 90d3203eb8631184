import type { FormEvent } from "react";
import { hasErrorStatus } from "../../core/requests/ApiRequestError.ts";
import { useFormRequest } from "../../core/requests/useFormRequest.ts";
import { RivalEdit } from "../../frame/forms/RivalEdit.tsx";
import { UnsavedMark } from "../../frame/forms/UnsavedMark.tsx";
import { savedMeanwhile } from "../../frame/forms/savedMeanwhileRules.ts";
import { useOldTyped } from "../../frame/forms/oldTyped.ts";
import { InputRow, OptionsRow } from "../../look/administration/FormRow.tsx";
import { bringIntoView } from "../../look/administration/useEditor.ts";
import { Button } from "../../look/controls/Button.tsx";
import { Switch } from "../../look/controls/Choice.tsx";
import { Banner } from "../../look/status/Banner.tsx";
import type { ClientServiceQueue, ServiceQueueSettings } from "../../records/clientService.ts";
import { useApp } from "../../runtime/context.ts";
import { currentLogin } from "../../session/login.ts";
import type { Centre } from "./centre.ts";
import { changeQueues, useFolderMaker } from "./queueRequests.ts";
import { lineOrder, lineTitle, type Queue } from "./queueRules.ts";

interface LineForm {
  readonly queueId: string;
  readonly title: string;
  readonly description: string;
  readonly hasChat: boolean;
}

function storedLine(line?: Queue): LineForm {
  return {
    queueId: line?.folder.folder.id ?? "",
    title: line ? lineTitle(line) : "",
    description: line?.settings.public_description ?? "",
    hasChat: line?.settings.public_chat_enabled !== false,
  };
}

/** Whether a queue that was chosen here is a line by now. One that says what is `wanted` is ours, from a lost answer. */
function isTaken(queue: ClientServiceQueue | undefined, wanted: ServiceQueueSettings): boolean {
  const isOurs = queue?.public_title === wanted.public_title && queue?.public_description === wanted.public_description;
  return queue?.public_enabled === true && !isOurs;
}

/** How a queue appears in the public profile. Without a line it adds a queue to the profile, or makes one for it. */
export function LineEditor({ centre, line, onClose }: { centre: Centre; line?: Queue; onClose(): void }) {
  const { facts, queues, reload } = centre;
  const { spaceId } = facts;
  const app = useApp();
  const lineId = line?.folder.folder.id ?? "";
  const held = queues.find(({ folder }) => folder.folder.id === lineId) ?? line;
  const isWithdrawn = line !== undefined && held?.settings.public_enabled !== true;
  const stored = storedLine(held);
  const draft = useOldTyped<LineForm>(`line:${spaceId}:${lineId}`, stored);
  const { type } = draft;
  const form = { ...stored, ...draft.typed };
  const { queueId, title, description, hasChat } = form;
  const { saving, error, run } = useFormRequest("Не удалось сохранить линию обращений", draft);
  const makeFolder = useFolderMaker(spaceId);
  const isComplete = Boolean(queueId || title.trim());
  const folderTitleOf = (id: string) => queues.find(({ folder }) => folder.folder.id === id)?.folder.folder.title ?? "";
  const isOwnTitle = title !== "" && title !== folderTitleOf(queueId);

  function close() {
    draft.forget();
    onClose();
  }

  function saveProfileLine(event: FormEvent) {
    event.preventDefault();
    const token = currentLogin(app)?.accessToken;
    if (!token || !isComplete) return;
    void run(async () => {
      const id = queueId || (await makeFolder(token, { title: title.trim(), visibility: "all_space_members" }));
      // A save that fails from here on has its folder already.
      type({ queueId: id });
      let isSaved = false;
      await changeQueues(token, spaceId, (listed) => {
        const queue = listed.find(({ space_folder_id }) => space_folder_id === id);
        const news = held && queue ? savedMeanwhile(stored, draft.typed, storedLine({ ...held, settings: queue })) : {};
        // The form has to show first what a colleague has done.
        if (!news || (line && queue && !queue.public_enabled && !isWithdrawn)) return [];
        const whole = { ...form, ...news };
        const wanted = {
          public_enabled: true,
          public_title: whole.title.trim() || folderTitleOf(id),
          public_description: whole.description.trim(),
          public_chat_enabled: whole.hasChat,
          public_sort_order: lineOrder(listed, id),
        };
        if (!line && isTaken(queue, wanted)) {
          throw new Error("Эта очередь уже есть в профиле. Измените её линию в списке или выберите другую очередь.");
        }
        isSaved = true;
        return [[id, wanted]];
      }).catch((failure: unknown) => {
        // Its folder has been deleted since it was made or chosen: the next try makes another.
        if (!line && hasErrorStatus(failure, 404)) type({ queueId: "" });
        throw failure;
      });
      await reload();
      if (isSaved) close();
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
          onChange={({ target }) =>
            type({ queueId: target.value, title: isOwnTitle ? title : folderTitleOf(target.value) })
          }
        >
          <option value="">Создать новую линию</option>
          {queues
            .filter(({ folder, settings }) => !settings.public_enabled || folder.folder.id === queueId)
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
      <RivalEdit rival={draft.rival} />
      {isWithdrawn && !saving && (
        <Banner variant="warning">Эту линию убрали из профиля. Если сохранить, она появится там снова.</Banner>
      )}
      {error && <Banner variant="danger">{error}</Banner>}
      <div className="buttonRow buttonRow-end">
        <UnsavedMark isUnsaved={line !== undefined && Object.keys(draft.typed).length > 0} />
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
