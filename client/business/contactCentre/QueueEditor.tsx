/*
 * Creates or edits a client queue, which is a space folder plus a set of queue settings. The form
 * is the stored values with the typed ones laid over them. Saving runs in a fixed order: the
 * queue's folder, then the archive folder, then the settings, which need the ids of both. Each id
 * goes into the draft as soon as it is known, so a second try carries on where the first one
 * stopped. After that the centre is reloaded and the editor closes.
 */
import type { ChangeEvent, FormEvent } from "react";
import { apiUpdateSpaceFolder } from "../../core/endpoints/spaceFolders.ts";
import { useFormRequest } from "../../frame/forms/useFormRequest.ts";
import { useTyped } from "../../frame/forms/useTyped.ts";
import { InputRow, OptionsRow } from "../../look/administration/FormRow.tsx";
import { bringIntoView } from "../../look/administration/useEditor.ts";
import { Button, TextButton } from "../../look/controls/Button.tsx";
import { Switch } from "../../look/controls/Choice.tsx";
import { TextField } from "../../look/controls/Field.tsx";
import { Banner } from "../../look/status/Banner.tsx";
import type { SpaceFolderVisibility } from "../../records/folder.ts";
import { useApp } from "../../runtime/context.ts";
import { currentLogin } from "../../session/login.ts";
import { virtualUserDisplayName } from "../../spaces/agents/agentLabels.ts";
import { useSpaceAgents } from "../../spaces/agents/useSpaceAgents.ts";
import { spaceMemberName } from "../../spaces/members/memberRules.ts";
import { PeopleChoice } from "../../spaces/members/PeopleChoice.tsx";
import type { Centre } from "./centre.ts";
import { FolderChoice, madeFolder } from "./FolderChoice.tsx";
import { currentPick, isNewFolder, NO_FOLDER } from "./folderPickRules.ts";
import { changeQueues, makeFolder } from "./queueRequests.ts";
import {
  AUTOCLOSE_MINUTES,
  FIRST_RESPONSE_MINUTES,
  parseMinutes,
  RESOLUTION_MINUTES,
  type Queue,
} from "./queueRules.ts";

const NEW_ARCHIVE = {
  label: "Название папки для обработанных обращений",
  placeholder: "Например, Поддержка - архив",
  button: "Создать папку",
  failure: "Не удалось создать папку для обработанных обращений",
};

/** Without `queue` it makes one. */
export function QueueEditor({ centre, queue, onClose }: { centre: Centre; queue?: Queue; onClose(): void }) {
  const { folders, queues, facts, reload } = centre;
  const { spaceId, members } = facts;
  const app = useApp();
  // Keyed by the queue the editor was opened with, not by folderId, so the key stays the same when
  // a new queue gets its folder halfway through a save.
  const draft = useTyped<QueueForm & { folderId: string }>(`queue:${spaceId}:${queue?.folder.folder.id ?? ""}`);
  const { type: edit } = draft;
  const { saving, error, run } = useFormRequest("Не удалось сохранить клиентскую очередь");
  const agentLoad = useSpaceAgents(spaceId);
  const agents = agentLoad.agents?.virtualUsers;
  // Typed as soon as there is one, so that a save which fails later makes no second folder.
  const { folderId = queue?.folder.folder.id, ...touched } = draft.typed;
  // Untouched fields come from the freshest record of the queue and touched ones from the draft.
  // If "5" was typed as the first response time and a colleague renames the queue, a reload brings
  // in the new title and leaves the "5" alone.
  const form = { ...storedForm(queues.find(({ folder }) => folder.folder.id === folderId) ?? queue), ...touched };
  const archive = currentPick(folders, form.archive);
  const isStrict = form.visibility === "strict_members";
  // Until the agents have loaded, an id that is not a member's may still be an agent's, so it is
  // kept and a save then does not lose it. Once they are known, an id found in neither list is
  // treated as not chosen, and saving writes an empty string in its place.
  const isHere =
    !agents ||
    members.some(({ user_id }) => user_id === form.responsibleId) ||
    agents.some(({ virtual_user }) => virtual_user.user_id === form.responsibleId);
  const responsibleId = isHere ? form.responsibleId : "";

  function close() {
    draft.forget();
    onClose();
  }
  // The shared props of the text inputs. The argument is both the form field that is read and the
  // draft key that is written, so the two cannot drift apart.
  const text = (name: "title" | "firstResponse" | "resolution" | "autoclose") => ({
    value: form[name],
    disabled: saving,
    onChange: ({ target }: ChangeEvent<HTMLInputElement>) => edit({ [name]: target.value }),
  });

  async function saveClientQueue(token: string) {
    // Checked before the first request, so a forgotten archive title leaves no half-made queue.
    // The thrown message reaches the form through run.
    if (isNewFolder(archive) && !archive.title.trim()) {
      throw new Error("Укажите название папки для обработанных обращений");
    }
    // The member list is sent for a strict folder only. It stays in the form otherwise, so
    // switching the visibility back brings the chosen people back.
    const folder = {
      title: form.title.trim(),
      visibility: form.visibility,
      member_ids: isStrict ? form.memberIds : undefined,
    };
    // True for an existing queue and also for a new one whose folder was made by an earlier,
    // failed try. That folder is updated with the present title and visibility instead of being
    // made again.
    if (folderId) await apiUpdateSpaceFolder(token, spaceId, folderId, folder);
    const queueId = folderId ?? (await makeFolder(token, spaceId, folder));
    edit({ folderId: queueId });
    const madeArchive = await madeFolder(token, spaceId, archive);
    // From here on the pick names a real folder, so if the settings fail to save, the next try
    // passes through madeFolder without a request.
    edit({ archive: madeArchive });
    // Built after both folders because it needs the archive's id. People who have left the space
    // are dropped from the team: with teamIds a and b and only a still a member, just a is sent.
    const settings = {
      show_assigned_to_others: form.showsAssigned,
      resolved_archive_folder_id: madeArchive.id,
      default_responsible_user_id: responsibleId,
      sla_first_response_minutes: parseMinutes(form.firstResponse, FIRST_RESPONSE_MINUTES),
      sla_resolution_minutes: parseMinutes(form.resolution, RESOLUTION_MINUTES),
      autoclose_inactivity_minutes: parseMinutes(form.autoclose, AUTOCLOSE_MINUTES),
      team_member_ids: form.teamIds.filter((id) => members.some(({ user_id }) => user_id === id)),
    };
    // The stored settings are not consulted: the change carries the fields of this form and leaves
    // out the public ones that LineEditor writes.
    await changeQueues(token, spaceId, () => [[queueId, settings]]);
  }

  function submit(event: FormEvent) {
    event.preventDefault();
    const login = currentLogin(app);
    if (!login || !form.title.trim()) return;
    void run(async () => {
      // The catch covers the save alone. The reload in it is not awaited, so the error shows
      // without delay, and rethrowing keeps the steps below from closing the form.
      await saveClientQueue(login.accessToken).catch((failure: unknown) => {
        // Folders may have been made before it failed.
        void reload();
        throw failure;
      });
      // The form closes after the reload, so the list already holds the saved queue by then.
      await reload();
      close();
    });
  }

  return (
    <form
      ref={bringIntoView}
      className="inlineEditor inlineEditor-opened"
      aria-label={queue ? "Клиентская очередь" : "Новая клиентская очередь"}
      // Terms that make no sense are replaced with the usual ones.
      noValidate
      onSubmit={submit}
    >
      <InputRow label="Название" placeholder="Например, Поддержка" autoComplete="off" autoFocus {...text("title")} />
      <OptionsRow
        label="Видимость"
        value={form.visibility}
        disabled={saving}
        onChange={({ target }) => edit({ visibility: target.value as SpaceFolderVisibility })}
      >
        <option value="all_space_members">Все участники пространства</option>
        <option value="strict_members">Строгий список</option>
      </OptionsRow>
      {isStrict && (
        <PeopleChoice
          label="Участники папки"
          members={members}
          chosenIds={form.memberIds}
          disabled={saving}
          onChange={(memberIds) => edit({ memberIds })}
        />
      )}
      <OptionsRow
        label="Ответственный по умолчанию"
        hint="Если выбран, новые обращения в этой очереди сразу назначаются этому пользователю."
        error={
          agentLoad.error && (
            <>
              {agentLoad.error} <TextButton onClick={agentLoad.retry}>Повторить загрузку ИИ-агентов</TextButton>
            </>
          )
        }
        value={responsibleId}
        disabled={saving || !agents}
        onChange={({ target }) => edit({ responsibleId: target.value })}
      >
        <option value="">Не выбран</option>
        {members.map((member) => (
          <option key={member.user_id} value={member.user_id}>
            {spaceMemberName(member)}
          </option>
        ))}
        {agents && agents.length > 0 && (
          <optgroup label="AI-агенты">
            {agents.map((agent) => (
              <option key={agent.virtual_user.user_id} value={agent.virtual_user.user_id}>
                {virtualUserDisplayName(agent)}
              </option>
            ))}
          </optgroup>
        )}
      </OptionsRow>
      <Switch
        label="Показывать обращения, назначенные другим сотрудникам"
        checked={form.showsAssigned}
        disabled={saving}
        onChange={(showsAssigned) => edit({ showsAssigned })}
      />
      <FolderChoice
        spaceId={spaceId}
        label="Папка для обработанных обращений"
        emptyOption="Не выбрана"
        newFolder={NEW_ARCHIVE}
        folders={folders.filter(({ folder }) => folder.id !== folderId)}
        value={archive}
        disabled={saving}
        onChange={(pick) => edit({ archive: pick })}
        onMade={(pick) => {
          // This folder exists whether or not the queue is saved, so the pick goes into the draft
          // at once and the reload brings the folder into the list of choices.
          edit({ archive: pick });
          void reload();
        }}
      />
      <div className="formGrid queueTerms">
        <TextField label="SLA первого ответа, мин" type="number" min={1} step={1} {...text("firstResponse")} />
        <TextField label="SLA обработки, мин" type="number" min={1} step={1} {...text("resolution")} />
        <TextField label="Автозакрытие без ответа клиента, мин" type="number" min={1} step={1} {...text("autoclose")} />
      </div>
      <PeopleChoice
        label="Команда очереди"
        hint="Если команда выбрана, она используется для ответственных и автоматического возврата обращений."
        members={members}
        chosenIds={form.teamIds}
        disabled={saving}
        onChange={(teamIds) => edit({ teamIds })}
      />
      {error && <Banner variant="danger">{error}</Banner>}
      <div className="buttonRow buttonRow-end">
        {queue && draft.unsavedMark}
        <Button variant="quiet" disabled={saving} onClick={close}>
          Отмена
        </Button>
        <Button variant="primary" type="submit" busy={saving} disabled={facts.busy || !form.title.trim()}>
          {folderId ? "Сохранить очередь" : "Создать очередь"}
        </Button>
      </div>
    </form>
  );
}

/**
 * Derived from storedForm, so a field added there becomes part of the draft and of edit without a
 * second declaration.
 */
type QueueForm = ReturnType<typeof storedForm>;

/**
 * Turns a queue into form values, or gives the defaults for a new one when there is none. Minutes
 * become strings because they are edited as text, and they use || so that a stored 0 shows the
 * usual term just as a missing one does. Showing assigned requests is on unless it is stored as
 * exactly false. The archive starts with its id alone; its title is not part of the settings.
 */
function storedForm(queue: Queue | undefined) {
  const { folder, member_ids } = queue?.folder ?? {};
  const settings = queue?.settings;
  return {
    title: folder?.title ?? "",
    visibility: folder?.visibility ?? ("all_space_members" as const),
    memberIds: (member_ids ?? []) as readonly string[],
    responsibleId: settings?.default_responsible_user_id ?? "",
    showsAssigned: settings?.show_assigned_to_others !== false,
    archive: { ...NO_FOLDER, id: settings?.resolved_archive_folder_id ?? "" },
    firstResponse: String(settings?.sla_first_response_minutes || FIRST_RESPONSE_MINUTES),
    resolution: String(settings?.sla_resolution_minutes || RESOLUTION_MINUTES),
    autoclose: String(settings?.autoclose_inactivity_minutes || AUTOCLOSE_MINUTES),
    teamIds: (settings?.team_member_ids ?? []) as readonly string[],
  };
}
