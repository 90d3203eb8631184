import { useState, type ChangeEvent, type FormEvent } from "react";
import { apiCreateAgentMcpServer, apiUpdateAgentMcpServer } from "../../core/endpoints/agentCapabilities.ts";
import { PageSection } from "../../look/administration/AdminPage.tsx";
import { RecordRow, StatusPill } from "../../look/administration/RecordRow.tsx";
import { bringIntoView, useEditor } from "../../look/administration/useEditor.ts";
import { Button } from "../../look/controls/Button.tsx";
import { FieldError, SelectField, TextField } from "../../look/controls/Field.tsx";
import { PlusGlyph, ServerGlyph } from "../../look/icons/glyphs.ts";
import type { McpServer } from "../../records/agent.ts";
import { useSave } from "./useSave.ts";

interface ToolServersSectionProps {
  spaceId: string;
  servers: readonly McpServer[];
  busy: boolean;
}

interface ToolServerFormProps {
  spaceId: string;
  /** Absent for a new one. */
  server: McpServer | undefined;
  onClose(): void;
}

export function ToolServersSection({ spaceId, servers, busy }: ToolServersSectionProps) {
  const editor = useEditor<McpServer>();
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
            <ToolServerForm key={opened.turn} spaceId={spaceId} server={opened.target} onClose={editor.close} />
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

function ToolServerForm({ spaceId, server, onClose }: ToolServerFormProps) {
  const { saving, error, refusalAt, save } = useSave(spaceId);
  const [form, setForm] = useState({
    title: server?.title ?? "",
    key: server?.key ?? "",
    description: server?.description ?? "",
    serverUrl: server?.server_url ?? "",
    status: server?.status ?? "active",
  });
  const input = {
    title: form.title.trim(),
    key: form.key.trim() || undefined,
    description: form.description.trim(),
    serverUrl: form.serverUrl.trim(),
    status: form.status,
  };
  const isComplete = input.title !== "" && input.serverUrl !== "";

  const field = (name: keyof typeof form) => ({
    ...refusalAt(name),
    value: form[name],
    disabled: saving,
    onChange: ({ target }: ChangeEvent<HTMLInputElement | HTMLSelectElement>) =>
      setForm({ ...form, [name]: target.value }),
  });

  function submit(event: FormEvent) {
    event.preventDefault();
    if (!isComplete) return;
    save({
      request: (token) =>
        server
          ? apiUpdateAgentMcpServer(token, spaceId, server.id, input)
          : apiCreateAgentMcpServer(token, spaceId, input),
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
      {error && <FieldError>{error}</FieldError>}
      <div className="buttonRow buttonRow-end">
        <Button variant="quiet" disabled={saving} onClick={() => onClose()}>
          Отмена
        </Button>
        <Button type="submit" variant="primary" busy={saving} disabled={!isComplete}>
          {server ? "Сохранить" : "Создать"}
        </Button>
      </div>
    </form>
  );
}
