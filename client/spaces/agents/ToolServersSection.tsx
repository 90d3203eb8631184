import type { ChangeEvent, FormEvent } from "react";
import { apiGetAgentCapabilities, apiUpdateAgentMcpServer } from "../../core/endpoints/agentCapabilities.ts";
import { RivalEdit } from "../../frame/forms/RivalEdit.tsx";
import { UnsavedMark } from "../../frame/forms/UnsavedMark.tsx";
import { useOldTyped } from "../../frame/forms/oldTyped.ts";
import { PageSection } from "../../look/administration/AdminPage.tsx";
import { RecordRow, StatusPill } from "../../look/administration/RecordRow.tsx";
import { bringIntoView, useEditor } from "../../look/administration/useEditor.ts";
import { Button } from "../../look/controls/Button.tsx";
import { FieldError, SelectField, TextField } from "../../look/controls/Field.tsx";
import { PlusGlyph, ServerGlyph } from "../../look/icons/glyphs.ts";
import type { McpServer } from "../../records/agent.ts";
import { useApp } from "../../runtime/context.ts";
import { createOnce, unansweredOf } from "../../core/requests/createOnce.ts";
import { toolServerCreation } from "./creations.ts";
import { useSave } from "./useSave.ts";

interface ToolServersSectionProps {
  spaceId: string;
  servers: readonly McpServer[];
  busy: boolean;
}

interface ToolServerFormProps {
  spaceId: string;
  servers: readonly McpServer[];
  /** Absent for a new one. */
  server: McpServer | undefined;
  onClose(): void;
}

export function ToolServersSection({ spaceId, servers, busy }: ToolServersSectionProps) {
  const editor = useEditor<McpServer>(useOldTyped(`page:toolServers:${spaceId}`));
  const { opened } = editor;

  return (
    <PageSection
      title="MCP-серверы пространства"
      hint="Подключения, которые можно назначать агентам."
      action={
        <Button ref={editor.createButton} icon={PlusGlyph} disabled={busy} onClick={() => editor.open()}>
          Добавить MCP
        </Button>
      }
    >
      {(opened || servers.length > 0) && (
        <div className="card recordCard">
          {opened && (
            <ToolServerForm
              key={opened.turn}
              spaceId={spaceId}
              servers={servers}
              server={servers.find(({ id }) => id === opened.target?.id) ?? opened.target}
              onClose={editor.close}
            />
          )}
          <ul>
            {servers.map((server) => (
              <RecordRow
                key={server.id}
                aria-current={server.id === opened?.target?.id || undefined}
                picture={
                  <span className="listRowIcon">
                    <ServerGlyph />
                  </span>
                }
                title={server.title}
                lines={
                  <small>
                    <code>{server.server_url}</code>
                  </small>
                }
                fact={server.status === "disabled" && <StatusPill>Выключен</StatusPill>}
              >
                {server.scope_type === "space" && (
                  <div className="recordActions">
                    <Button variant="quiet" size="small" disabled={busy} onClick={() => editor.open(server)}>
                      Редактировать
                    </Button>
                  </div>
                )}
              </RecordRow>
            ))}
          </ul>
        </div>
      )}
    </PageSection>
  );
}

function ToolServerForm({ spaceId, servers, server, onClose }: ToolServerFormProps) {
  const app = useApp();
  const formName = `toolServer:${spaceId}:${server?.id ?? ""}`;
  const stored = formOf(server);
  const draft = useOldTyped(formName, stored);
  const { saving, error, refusalAt, save } = useSave(spaceId, draft);
  const form = { ...stored, ...draft.typed };
  const input = inputOf(form);
  const isComplete = input.title !== "" && input.serverUrl !== "";

  const field = (name: keyof typeof form) => ({
    ...refusalAt(name),
    value: form[name],
    disabled: saving,
    onChange: ({ target }: ChangeEvent<HTMLInputElement | HTMLSelectElement>) => draft.type({ [name]: target.value }),
  });

  function submit(event: FormEvent) {
    event.preventDefault();
    if (!isComplete) return;
    save({
      edited: server && {
        shown: stored,
        typed: draft.typed,
        async read(token) {
          const { mcp_servers = [] } = await apiGetAgentCapabilities(token, spaceId);
          const held = mcp_servers.find(({ id }) => id === server.id);
          return held && formOf(held);
        },
      },
      request: (token, news) =>
        server
          ? apiUpdateAgentMcpServer(token, spaceId, server.id, inputOf({ ...form, ...news }))
          : createOnce(unansweredOf(app, formName), toolServerCreation(token, spaceId, input, servers)),
      savedText: server ? "MCP-сервер обновлён." : `MCP-сервер «${input.title}» создан.`,
      failureText: server ? "Не удалось обновить MCP-сервер" : "Не удалось создать MCP-сервер",
      staleText: "MCP-сервер сохранён. Не удалось обновить список.",
      onSaved: onClose,
    });
  }

  return (
    <form ref={bringIntoView} className="inlineEditor inlineEditor-opened" aria-label="MCP-сервер" onSubmit={submit}>
      <div className="formGrid">
        <TextField label="Название" autoFocus {...field("title")} />
        <TextField label="Ключ" spellCheck={false} {...field("key")} />
      </div>
      <TextField label="Описание" {...field("description")} />
      <div className="formGrid">
        <TextField label="Server URL" inputMode="url" spellCheck={false} {...field("serverUrl")} />
        <SelectField label="Статус" {...field("status")}>
          <option value="active">Активен</option>
          <option value="disabled">Выключен</option>
        </SelectField>
      </div>
      <RivalEdit rival={draft.rival} />
      {error && <FieldError>{error}</FieldError>}
      <div className="buttonRow buttonRow-end">
        <UnsavedMark isUnsaved={server !== undefined && Object.keys(draft.typed).length > 0} />
        <Button
          variant="quiet"
          disabled={saving}
          onClick={() => {
            draft.forget();
            onClose();
          }}
        >
          Отмена
        </Button>
        <Button type="submit" variant="primary" busy={saving} disabled={!isComplete}>
          {server ? "Сохранить" : "Создать"}
        </Button>
      </div>
    </form>
  );
}

function inputOf({ title, key, description, serverUrl, status }: ReturnType<typeof formOf>) {
  return {
    title: title.trim(),
    key: key.trim() || undefined,
    description: description.trim(),
    serverUrl: serverUrl.trim(),
    status,
  };
}

function formOf(server: McpServer | undefined) {
  return {
    title: server?.title ?? "",
    key: server?.key ?? "",
    description: server?.description ?? "",
    serverUrl: server?.server_url ?? "",
    status: server?.status ?? "active",
  };
}
