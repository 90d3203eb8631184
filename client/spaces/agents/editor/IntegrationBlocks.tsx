import { Fragment, type ChangeEvent, type ReactNode } from "react";
import { desktopBridgePublicAppUrl } from "../../../core/desktop/bridge.ts";
import { FormGroup, SecretInput } from "../../../look/administration/FormRow.tsx";
import { Field, TextAreaField, TextField } from "../../../look/controls/Field.tsx";
import type { AgentTool, VirtualUser } from "../../../records/agent.ts";
import type { Capabilities } from "../agentState.ts";
import { effectiveTools, type AgentFormProps } from "./agentForm.ts";
import {
  bitrixAuthHandlerHint,
  emptyToolAttachmentForm,
  isBitrixItem,
  isKnowledgeBaseTool,
  isYouTrackTool,
  type ToolAttachmentForm,
} from "./integrations.ts";

interface IntegrationProps extends AgentFormProps {
  agent: VirtualUser | undefined;
  capabilities: Capabilities;
  editTool(toolId: string, fields: Partial<ToolAttachmentForm>): void;
}

type ToolsProps = IntegrationProps & { tools: readonly AgentTool[] };
type Typing = ChangeEvent<HTMLInputElement | HTMLTextAreaElement>;

/** The settings that the chosen skills and tools call for. */
export function IntegrationBlocks(props: IntegrationProps) {
  const { form, capabilities } = props;
  const tools = effectiveTools(form, capabilities);
  const skills = capabilities.skills.filter(({ id }) => form.skillIds.includes(id));
  return (
    <>
      {[...skills, ...tools].some(isBitrixItem) && <BitrixBlock {...props} />}
      {tools.some(isYouTrackTool) && <YouTrackBlock {...props} tools={tools.filter(isYouTrackTool)} />}
      {tools.some(isKnowledgeBaseTool) && <KnowledgeBaseBlock {...props} tools={tools.filter(isKnowledgeBaseTool)} />}
    </>
  );
}

function BitrixBlock({ form, edit, locked, agent, capabilities }: IntegrationProps) {
  const isStored = agent?.bitrix_app_settings?.has_client_secret === true;
  const { status, bitrix_user_name, bitrix_user_email } = agent?.current_bitrix_connection ?? {};
  const field = (name: "bitrixPortal" | "bitrixClientId" | "bitrixClientSecret") => ({
    value: form[name],
    disabled: locked,
    spellCheck: false,
    onChange: (event: Typing) => edit({ [name]: event.target.value }),
  });
  return (
    <Block
      label="Bitrix24"
      stacked
      hint={bitrixAuthHandlerHint(desktopBridgePublicAppUrl() || location.origin, capabilities, form.controllerKey)}
    >
      <TextField label="Portal" placeholder="Например, company.bitrix24.ru" {...field("bitrixPortal")} />
      <TextField label="Client ID" placeholder="local.xxxxx" {...field("bitrixClientId")} />
      <Field label="Client Secret">
        {(control) => (
          <SecretInput
            {...control}
            stored={isStored}
            placeholder={isStored ? "Оставьте пустым, чтобы сохранить текущий секрет" : "Введите client secret"}
            {...field("bitrixClientSecret")}
          />
        )}
      </Field>
      {!agent && (
        <p className="fieldHint">
          Сначала сохраните агента, затем пользователи смогут подключать свой Bitrix24 прямо из чата.
        </p>
      )}
      {status && (
        <p className="fieldHint">
          Ваше текущее подключение: {[status, bitrix_user_name || bitrix_user_email].filter(Boolean).join(" · ")}
        </p>
      )}
    </Block>
  );
}

function YouTrackBlock({ tools, ...props }: ToolsProps) {
  return (
    <Block label="YouTrack" hint="Permanent token и URL YouTrack для этого агента.">
      {tools.map(({ id }) => {
        const field = fieldsOf(id, props);
        const isStored = Boolean(props.form.toolForms[id]?.credentialId);
        return (
          <Fragment key={id}>
            <TextField label="Base URL" placeholder="Например, https://youtrack.example.ru" {...field("baseUrl")} />
            <Field label="Permanent token">
              {(control) => (
                <SecretInput
                  {...control}
                  stored={isStored}
                  placeholder={isStored ? "Оставьте пустым, чтобы сохранить текущий token" : "Введите permanent token"}
                  {...field("token")}
                />
              )}
            </Field>
          </Fragment>
        );
      })}
      <p className="fieldHint">
        Агент передаёт запросы в YouTrack REST API от имени этого token. LLM само формирует YouTrack query и command,
        сервер только выполняет запрос.
      </p>
    </Block>
  );
}

function KnowledgeBaseBlock({ tools, ...props }: ToolsProps) {
  return (
    <Block
      label="База знаний Велмо"
      hint="Фильтры поиска для этого агента. Endpoint и output_format задаются в окружении assistant."
    >
      {tools.map(({ id }) => {
        const field = fieldsOf(id, props);
        return (
          <div key={id} className="formGrid">
            <TextField
              label={
                <>
                  Customer ID <span aria-hidden="true">*</span>
                </>
              }
              aria-required
              placeholder="Например, mybank"
              {...field("customerId")}
            />
            <TextField label="Record type" placeholder="Опционально" {...field("recordType")} />
            <TextAreaField
              label="Catalog ID"
              rows={4}
              placeholder="Один или несколько catalog_symbol_code, через запятую или с новой строки"
              {...field("catalogIds")}
            />
            <TextAreaField
              label="Tags"
              rows={4}
              placeholder="Один или несколько тегов, через запятую или с новой строки"
              {...field("tags")}
            />
          </div>
        );
      })}
      <p className="fieldHint">
        Агент сам выбирает поисковый запрос, а customer_id, catalog, tags и record_type всегда берутся из этих настроек.
      </p>
    </Block>
  );
}

function Block(group: { label: string; hint: string; stacked?: boolean; children: ReactNode }) {
  return (
    <>
      <hr />
      <FormGroup {...group} />
    </>
  );
}

function fieldsOf(toolId: string, { form: { toolForms }, editTool, locked }: IntegrationProps) {
  const held = toolForms[toolId] ?? emptyToolAttachmentForm;
  return (name: Exclude<keyof ToolAttachmentForm, "credentialId">) => ({
    value: held[name],
    disabled: locked,
    spellCheck: false,
    onChange: (event: Typing) => editTool(toolId, { [name]: event.target.value }),
  });
}
