/*
 * Draws the form that creates an outside connection or edits a stored one. The values, saving and
 * token rotation live in useBridgeForm; the fields here send partial changes to `edit`, and
 * submitting calls `save`. The provider decides the middle part: WebChatPanel for webchat,
 * ProviderFields for the others. The two folder choices are linked, since picking a queue may also
 * change the archive.
 */
import type { FormEvent } from "react";
import { bridgeKindLabel, PROVIDERS } from "../../chats/marks/providers.tsx";
import { InputRow, OptionsRow } from "../../look/administration/FormRow.tsx";
import { bringIntoView } from "../../look/administration/useEditor.ts";
import { Button } from "../../look/controls/Button.tsx";
import { Banner } from "../../look/status/Banner.tsx";
import type { BridgeProvider } from "../../records/serviceBridge.ts";
import { FolderChoice } from "../contactCentre/FolderChoice.tsx";
import { WebChatPanel } from "../webChat/WebChatPanel.tsx";
import { archiveFor } from "./bridgeFormRules.ts";
import { ProviderFields } from "./ProviderFields.tsx";
import { useBridgeForm, type BridgeEditorProps } from "./useBridgeForm.ts";

const FOLDER_FAILURE = "Не удалось создать папку пространства";
const NEW_QUEUE = {
  label: "Название новой очереди",
  placeholder: "Новая папка очереди",
  button: "Создать очередь",
  failure: FOLDER_FAILURE,
};
const NEW_ARCHIVE = {
  label: "Название нового архива",
  placeholder: "Новая папка архива",
  button: "Создать папку",
  failure: FOLDER_FAILURE,
};

/**
 * flatMap filters and maps in one pass: an empty array adds nothing to the result.
 */
const OFFERED_PROVIDERS = PROVIDERS.flatMap(({ id, isOffered }) => (isOffered ? id : []));

/**
 * A provider without an entry gets the Telegram example as its placeholder.
 */
const TITLE_EXAMPLES: Partial<Record<BridgeProvider, string>> = {
  sip: "Например, Входящие звонки",
  webchat: "Например, Webchat",
  crafttalk: "Например, CraftTalk",
};

export function BridgeEditor(props: BridgeEditorProps) {
  // `opened` is the connection the form was opened with and sets the form's label and first focus.
  // `bridge`, from the form hook, tells whether a stored one exists, and so locks the provider and
  // words the submit button.
  const { centre, opened } = props;
  const { facts, folders, reload } = centre;
  const editor = useBridgeForm(props);
  const { bridge, form, edit, error, saving, logo, apiToken, rotating, rotateBridgeToken } = editor;
  const isCraftTalk = form.provider === "crafttalk";

  // For a folder that was created from within the form. It is put into the form at once, and the
  // centre is then read again without waiting, so that the folder lists come to include it. The
  // parameter type is borrowed from `edit`, so the two cannot drift apart.
  function takeMade(folder: Parameters<typeof edit>[0]) {
    edit(folder);
    void reload();
  }

  function submit(event: FormEvent) {
    // Without this the browser would send the form itself and reload the page. The form also has
    // noValidate, so browser checks do not stand in the way of `save`.
    event.preventDefault();
    editor.save();
  }

  // The provider list always includes the form's own provider, even one no longer offered, or the
  // select could not show it; the Set removes the duplicate when it is offered. First focus goes
  // to the provider for a new connection and to the title for an opened one. A queue picked from
  // the list passes through archiveFor, and the queue's folder is left out of the archive's
  // options, so one folder is not offered for both. Closing is barred while a save, a token
  // rotation or a logo upload runs.
  return (
    <form
      ref={bringIntoView}
      className="inlineEditor inlineEditor-opened"
      aria-label={opened ? "Внешнее подключение" : "Новое внешнее подключение"}
      noValidate
      onSubmit={submit}
    >
      <OptionsRow
        label="Провайдер"
        autoFocus={!opened}
        value={form.provider}
        disabled={saving || Boolean(bridge)}
        onChange={({ target }) => edit({ provider: target.value as BridgeProvider })}
      >
        {[...new Set([...OFFERED_PROVIDERS, form.provider])].map((provider) => (
          <option key={provider} value={provider}>
            {bridgeKindLabel(provider)}
          </option>
        ))}
      </OptionsRow>
      <InputRow
        label="Название"
        placeholder={TITLE_EXAMPLES[form.provider] ?? "Например, Telegram Support"}
        autoComplete="off"
        autoFocus={Boolean(opened)}
        value={form.title}
        disabled={saving}
        onChange={({ target }) => edit({ title: target.value })}
      />
      {form.provider === "webchat" ? (
        <WebChatPanel
          form={form.webChat}
          bridgeId={bridge?.id}
          bridgeTitle={form.title}
          spaceTitle={facts.space.title}
          logo={logo}
          secret={form.identitySecret}
          disabled={saving}
          edit={editor.editWebChat}
          onSecret={(identitySecret) => edit({ identitySecret })}
        />
      ) : (
        <ProviderFields
          form={form}
          isStored={Boolean(bridge)}
          telephony={facts.snapshot?.telephony}
          apiToken={apiToken}
          rotating={rotating}
          disabled={saving}
          edit={edit}
          onRotate={rotateBridgeToken}
        />
      )}
      <FolderChoice
        spaceId={facts.spaceId}
        label="Папка для новых обращений (очередь)"
        emptyOption="Выберите папку"
        newFolder={NEW_QUEUE}
        folders={folders}
        value={form.queue}
        disabled={saving}
        onChange={(pick) => edit({ queue: pick, archive: archiveFor(pick, form.archive, centre.queues) })}
        onMade={(pick) => takeMade({ queue: pick })}
      />
      <FolderChoice
        spaceId={facts.spaceId}
        label={`Папка для обработанных обращений${isCraftTalk ? " (необязательно)" : ""}`}
        emptyOption={isCraftTalk ? "Не перемещать завершенные обращения" : "Выберите папку"}
        newFolder={NEW_ARCHIVE}
        folders={folders.filter(({ folder }) => folder.id !== form.queue.id)}
        value={form.archive}
        disabled={saving}
        onChange={(pick) => edit({ archive: pick })}
        onMade={(pick) => takeMade({ archive: pick })}
      />
      {error && <Banner variant="danger">{error}</Banner>}
      <div className="buttonRow buttonRow-end">
        {bridge && editor.unsavedMark}
        <Button variant="quiet" disabled={saving || rotating || logo.uploading} onClick={editor.close}>
          {apiToken ? "Закрыть" : "Отмена"}
        </Button>
        <Button variant="primary" type="submit" busy={saving} disabled={facts.busy || logo.uploading}>
          {bridge ? "Сохранить подключение" : "Создать подключение"}
        </Button>
      </div>
    </form>
  );
}
