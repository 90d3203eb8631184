import { useState, type SubmitEvent } from "react";
import type { SpaceChatFolder } from "../../conversations/spaceFolders/spaceFolders.ts";
import type { ExternalCase } from "../../core/endpoints/serviceChats.ts";
import { statusLine } from "../../frame/status/statusLine.ts";
import { Button } from "../../look/controls/Button.tsx";
import { SelectField, TextField } from "../../look/controls/Field.tsx";
import { Popover } from "../../look/overlays/Popover.tsx";
import { useApp, useSlice } from "../../runtime/context.ts";

interface FormProps {
  chatId: string;
  anchor: Element;
  onClose(): void;
}

// A form closes once its request has succeeded, so that a failure leaves what was typed.

export function QueueForm({
  chatId,
  anchor,
  targets,
  queueId,
  onClose,
}: FormProps & { targets: readonly SpaceChatFolder[]; queueId: string }) {
  const app = useApp();
  const busy = useSlice(statusLine, (line) => line.busy);
  const [chosen, setChosen] = useState(queueId);
  async function move(event: SubmitEvent) {
    event.preventDefault();
    if (await app.do.serviceChats.handleMoveChatToQueue(chatId, chosen)) onClose();
  }
  return (
    <Popover anchor={anchor} label="Перевести в другую очередь" className="serviceForm" onClose={onClose}>
      <form onSubmit={(event) => void move(event)}>
        <SelectField
          label="Очередь"
          data-autofocus
          value={chosen}
          disabled={busy}
          onChange={(event) => setChosen(event.target.value)}
        >
          <option value="">Выберите сервисную очередь</option>
          {targets.map(({ id, title }) => (
            <option key={id} value={id}>
              {title}
            </option>
          ))}
        </SelectField>
        <Button type="submit" variant="primary" disabled={busy || !chosen || chosen === queueId}>
          Перевести
        </Button>
      </form>
    </Popover>
  );
}

export function NewRequestForm({ chatId, anchor, onClose }: FormProps) {
  const app = useApp();
  const busy = useSlice(statusLine, (line) => line.busy);
  const [title, setTitle] = useState("");
  async function create(event: SubmitEvent) {
    event.preventDefault();
    if (await app.do.serviceChats.handleCreateServiceRequest(chatId, title.trim())) onClose();
  }
  return (
    <Popover anchor={anchor} label="Новый тикет" className="serviceForm" onClose={onClose}>
      <form onSubmit={(event) => void create(event)}>
        <TextField
          label="Что нужно сделать"
          placeholder="Кратко опишите запрос"
          data-autofocus
          value={title}
          readOnly={busy}
          onChange={(event) => setTitle(event.target.value)}
        />
        <Button type="submit" variant="primary" disabled={busy}>
          Создать тикет
        </Button>
      </form>
    </Popover>
  );
}

const NO_CASE = { provider: "", external_case_id: "", url: "" };

export function CaseForm({ chatId, anchor, requestId, onClose }: FormProps & { requestId: string }) {
  const app = useApp();
  const busy = useSlice(statusLine, (line) => line.busy);
  const [draft, setDraft] = useState(NO_CASE);
  const linked: ExternalCase = {
    provider: draft.provider.trim(),
    external_case_id: draft.external_case_id.trim(),
    key: draft.external_case_id.trim(),
    url: draft.url.trim(),
  };
  async function link(event: SubmitEvent) {
    event.preventDefault();
    if (await app.do.serviceChats.handleLinkExternalCase(chatId, requestId, linked)) onClose();
  }
  const field = (name: keyof typeof NO_CASE) => ({
    value: draft[name],
    readOnly: busy,
    onChange: (event: { target: { value: string } }) => setDraft({ ...draft, [name]: event.target.value }),
  });
  return (
    <Popover anchor={anchor} label="Внешний тикет" className="serviceForm" align="end" onClose={onClose}>
      <form onSubmit={(event) => void link(event)}>
        <TextField label="Система" placeholder="Jira" data-autofocus {...field("provider")} />
        <TextField label="Номер тикета" placeholder="TICKET-123" {...field("external_case_id")} />
        <TextField label="Адрес" inputMode="url" placeholder="Ссылка" {...field("url")} />
        <Button type="submit" variant="primary" disabled={busy || !linked.provider || !linked.external_case_id}>
          Связать
        </Button>
      </form>
    </Popover>
  );
}
