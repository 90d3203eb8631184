import type { AgentToolAttachment } from "../../../core/endpoints/agents.ts";
import type { AgentCapabilities, AgentTool, VirtualUser } from "../../../records/agent.ts";

/** What an agent's form holds for one tool. `token` is only ever what has just been typed. */
export interface ToolAttachmentForm {
  readonly baseUrl: string;
  readonly token: string;
  readonly customerId: string;
  readonly catalogIds: string;
  readonly tags: string;
  readonly recordType: string;
  /** Set when the server holds a token. */
  readonly credentialId?: string;
}

export type ToolAttachmentForms = Readonly<Record<string, ToolAttachmentForm | undefined>>;

/** By tool id, the fields that were touched. */
export type ToolEdits = Readonly<Record<string, Partial<ToolAttachmentForm>>>;

export const emptyToolAttachmentForm: ToolAttachmentForm = {
  baseUrl: "",
  token: "",
  customerId: "",
  catalogIds: "",
  tags: "",
  recordType: "",
};

export function isBitrixItem({ key }: { key: string }): boolean {
  return key.startsWith("bitrix24-");
}

export function isYouTrackTool({ key, execution_type }: AgentTool): boolean {
  return key === "youtrack" || execution_type === "server_youtrack";
}

export function isKnowledgeBaseTool({ key, execution_type }: AgentTool): boolean {
  return key === "velmo-knowledge-base" || execution_type === "server_velmo_knowledge_base";
}

export function toolAttachmentFormState(agent: VirtualUser): ToolAttachmentForms {
  return Object.fromEntries(
    (agent.tool_attachments ?? []).map(({ tool_id, config, credential }) => [
      tool_id,
      {
        baseUrl: textOf(config?.base_url),
        token: "",
        customerId: textOf(config?.customer_id),
        catalogIds: linesOf(config?.catalog_symbol_code),
        tags: linesOf(config?.tags),
        recordType: textOf(config?.record_type),
        credentialId: credential?.credential_id,
      },
    ]),
  );
}

/** Field by field, so that a token which a colleague replaces meanwhile is the one that a save keeps. */
export function withToolEdits(stored: ToolAttachmentForms, edits: ToolEdits): ToolAttachmentForms {
  const touched = Object.entries(edits).map(([id, fields]) => [
    id,
    { ...emptyToolAttachmentForm, ...stored[id], ...fields },
  ]);
  return { ...stored, ...Object.fromEntries(touched) };
}

export function buildYouTrackToolAttachment(toolId: string, form: ToolAttachmentForm): AgentToolAttachment | undefined {
  const baseUrl = withoutEndSlashes(form.baseUrl.trim()) || undefined;
  const token = form.token.trim();
  if (!baseUrl && !token && !form.credentialId) return undefined;
  return {
    tool_id: toolId,
    config: { base_url: baseUrl },
    credential: {
      credential_id: form.credentialId,
      provider: "youtrack",
      auth_mode: "permanent_token",
      label: baseUrl,
      secret_values: token ? { token } : undefined,
    },
  };
}

export function buildKnowledgeBaseToolAttachment(
  toolId: string,
  form: ToolAttachmentForm,
): AgentToolAttachment | undefined {
  const filled = Object.entries({
    customer_id: form.customerId.trim(),
    catalog_symbol_code: splitFilterList(form.catalogIds),
    tags: splitFilterList(form.tags),
    record_type: form.recordType.trim(),
  }).filter(([, value]) => value.length > 0);
  return filled.length > 0 ? { tool_id: toolId, config: Object.fromEntries(filled) } : undefined;
}

export function bitrixAuthHandlerHint(baseUrl: string, capabilities: AgentCapabilities, controllerKey: string): string {
  const ownPath = capabilities.bitrix_oauth_redirect_uris?.[controllerKey]?.trim();
  if (ownPath === "") {
    return "Обработчик авторизации Битрикс24 для этого агента не настроен. Обратитесь к администратору сервера.";
  }
  const path =
    ownPath ||
    capabilities.bitrix_oauth_redirect_uri?.trim() ||
    `${withoutEndSlashes(baseUrl)}/v1/bitrix-auth/callback`;
  return `OAuth-приложение агента. Авторизация пользователя происходит из чата по запросу агента. Для подключения интеграции создайте в Битрикс24 / Разработчикам / Интеграции новое серверное локальное приложение, укажите путь обработчика ${path} и укажите права: CRM, Задачи, Календарь, Пользователи (базовый). Введите ниже сгенерированные в Битрикс24 код приложения (client_id) и ключи приложения (client_secret), а также домен вашего Битрикс24 портала (из браузера).`;
}

function splitFilterList(text: string): string[] {
  return text
    .split(/[\n,]/)
    .map((item) => item.trim())
    .filter(Boolean);
}

function withoutEndSlashes(address: string): string {
  return address.replace(/\/+$/, "");
}

function textOf(value: unknown): string {
  return typeof value === "string" ? value : "";
}

function linesOf(value: unknown): string {
  return Array.isArray(value) ? value.filter((item) => typeof item === "string").join("\n") : "";
}
