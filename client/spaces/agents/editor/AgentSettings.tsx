import { FormRow, InputRow } from "../../../look/administration/FormRow.tsx";
import { Switch } from "../../../look/controls/Choice.tsx";
import type { AgentController } from "../../../records/agent.ts";
import { agentControllerLabel } from "../agentLabels.ts";
import { SelectRow } from "../choices.tsx";
import {
  controllerChoice,
  DEFAULT_HUMAN_HANDOFF_MESSAGE,
  type AgentCapabilityGate,
  type AgentForm,
  type AgentFormProps,
  type Allows,
} from "./agentForm.ts";

type Flag = "sendMemoWithMessages" | "humanInLoopEnabled" | "showWorkProgress" | "showThinking";

const OPTIONS = {
  visibilityMode: {
    private: "Только для выбранных участников",
    space_public: "Для участников пространства",
    global_public: "Для всех пользователей",
  },
  triggerMode: { every_message: "На каждое сообщение", mentioned_only: "Только при упоминании" },
  modelTier: { default: "По умолчанию (базовая)", medium: "Средняя", large: "Премиальная" },
  researchMode: { auto: "Автоматически", never: "Только быстрый режим", always: "Всегда глубокое" },
  researchProfile: {
    auto: "Автоматически",
    general: "Универсальное исследование",
    company_sales_osint: "Company sales OSINT",
  },
  researchBudget: { quick: "Быстрый", standard: "Стандартный", exhaustive: "Исчерпывающий" },
} satisfies { [Name in keyof AgentForm]?: Record<AgentForm[Name] & string, string> };

function select(name: keyof typeof OPTIONS, { form, edit, locked }: AgentFormProps) {
  const options: Record<string, string> = OPTIONS[name];
  return { options, value: form[name], disabled: locked, onChange: (value: string) => edit({ [name]: value }) };
}

export function IdentityRows(props: AgentFormProps & { controllers: readonly AgentController[]; isNew: boolean }) {
  const { form, edit, locked, refusalAt, controllers, isNew } = props;
  const options: Record<string, string> = {};
  for (const one of controllers) {
    options[one.key] = agentControllerLabel(one) + (one.status === "active" ? "" : ` · ${one.status}`);
  }
  // An agent may be run by a controller that is no longer offered.
  options[form.controllerKey] ??= form.controllerKey;
  return (
    <>
      <InputRow
        label="Название"
        {...refusalAt("title")}
        data-autofocus={isNew ? "" : undefined}
        placeholder="Например, Критик, CTO, Аналитик"
        value={form.title}
        disabled={locked}
        onChange={(event) => edit({ title: event.target.value })}
      />
      <SelectRow
        label="Тип агента"
        options={options}
        unavailable={controllers.filter(({ status }) => status !== "active").map(({ key }) => key)}
        value={form.controllerKey}
        disabled={locked || !isNew}
        onChange={(key) => edit(controllerChoice(key))}
      />
      <SelectRow label="Видимость" {...select("visibilityMode", props)} />
    </>
  );
}

export function ModelRows(props: AgentFormProps & { allows: Allows }) {
  return (
    <>
      <SelectRow label="Триггер" {...select("triggerMode", props)} />
      <SelectRow label="LLM-модель" {...select("modelTier", props)} />
      {props.allows("deep_research") && (
        <>
          <SelectRow label="Глубокое исследование" {...select("researchMode", props)} />
          <SelectRow label="Профиль исследования" {...select("researchProfile", props)} />
          <SelectRow label="Бюджет исследования" {...select("researchBudget", props)} />
        </>
      )}
      <hr />
    </>
  );
}

export function BehaviourSwitches({ form, edit, locked, allows }: AgentFormProps & { allows: Allows }) {
  const flag = (name: Flag, gate: AgentCapabilityGate) => ({
    checked: form[name],
    disabled: locked || !allows(gate),
    onChange: (isOn: boolean) => edit({ [name]: isOn }),
  });
  return (
    <>
      <hr />
      <Switch
        label="Передавать заметки чата"
        hint="Агент сможет видеть и учитывать содержимое заметок чата."
        {...flag("sendMemoWithMessages", "send_memo_with_messages")}
      />
      <Switch
        label="Вовлекать человека в решение проблемы при необходимости"
        hint="Агент сможет запросить экспертную поддержку, когда без человека проблему не решить."
        {...flag("humanInLoopEnabled", "human_in_loop")}
      />
      {form.humanInLoopEnabled && (
        <FormRow
          label="Сообщение пользователю при вовлечении человека"
          hint="Можно оставить пустым, тогда агент передаст чат без отдельного сообщения."
        >
          {(control) => (
            <input
              {...control}
              placeholder={DEFAULT_HUMAN_HANDOFF_MESSAGE}
              value={form.humanInLoopMessage}
              disabled={locked}
              onChange={(event) => edit({ humanInLoopMessage: event.target.value })}
            />
          )}
        </FormRow>
      )}
      <Switch
        label="Показывать ход работы"
        hint="Показывать пользователям статусы выполнения и обращения к инструментам."
        {...flag("showWorkProgress", "show_work_progress")}
      />
      <Switch
        label="Показывать размышления"
        hint="Показывать пользователям блок с внутренними размышлениями агента."
        {...flag("showThinking", "show_thinking")}
      />
    </>
  );
}
