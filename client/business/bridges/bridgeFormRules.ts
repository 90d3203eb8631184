import type { BridgeSettings } from "../../core/endpoints/serviceBridges.ts";
import type { SpaceFolder } from "../../records/folder.ts";
import type { BridgeProvider, ServiceBridge } from "../../records/serviceBridge.ts";
import { isNewFolder, NO_FOLDER, type FolderPick } from "../contactCentre/folderPickRules.ts";
import type { Queue } from "../contactCentre/queueRules.ts";
import { callSourceKey, callSourceOf, type CallSourceKey } from "../telephony/callSourceRules.ts";
import {
  buildWebchatBridgeConfig,
  NEW_WEB_CHAT,
  readWebChatConfig,
  type WebChatForm,
} from "../webChat/webChatConfigRules.ts";
import { takesAnyExtension } from "./bridgeTexts.ts";

/** Secrets are empty unless they are to be replaced. */
export interface BridgeForm {
  readonly provider: BridgeProvider;
  readonly title: string;
  readonly botId: string;
  readonly botToken: string;
  readonly webhookUrl: string;
  readonly webhookToken: string;
  readonly source: CallSourceKey;
  readonly anyExtension: boolean;
  readonly extension: string;
  readonly webChat: WebChatForm;
  readonly identitySecret: string;
  readonly queue: FolderPick;
  readonly archive: FolderPick;
}

export function bridgeFormOf(bridge: ServiceBridge | undefined, queues: readonly Queue[]): BridgeForm {
  const { provider = "telegram", title = "", provider_bot_id = "", config = {} } = bridge ?? {};
  const queue = { ...NO_FOLDER, id: bridge?.default_space_folder_id ?? "" };
  return {
    provider,
    title,
    botId: provider_bot_id,
    botToken: "",
    webhookUrl: config.webhook_url ?? "",
    webhookToken: "",
    source: callSourceKey(config),
    anyExtension: takesAnyExtension(config),
    extension: config.did_or_extension ?? "",
    webChat: bridge ? readWebChatConfig(config) : NEW_WEB_CHAT,
    identitySecret: "",
    queue,
    archive: archiveFor(queue, NO_FOLDER, queues),
  };
}

/** All channels of a queue share its archive, so a queue brings its own along. Another folder leaves `held`. */
export function archiveFor(queue: FolderPick, held: FolderPick, queues: readonly Queue[]): FolderPick {
  const stored = queues.find(({ folder }) => folder.folder.id === queue.id);
  if (stored) return { ...NO_FOLDER, id: stored.settings.resolved_archive_folder_id ?? "" };
  return isNewFolder(queue) || queue.id === held.id ? NO_FOLDER : held;
}

/** Throws the first thing that the user has to mend. */
export function validateBridgeForm(form: BridgeForm, folders: readonly SpaceFolder[], isNew: boolean): void {
  const { provider, queue, archive } = form;
  const isCraftTalk = provider === "crafttalk";
  const queueFolder = folders.find(({ folder }) => folder.id === queue.id);
  const complaints: readonly (readonly [boolean, string])[] = [
    [provider === "sip" && !form.source, "Выберите источник звонка"],
    [provider === "sip" && !form.anyExtension && !form.extension.trim(), "Укажите добавочный номер"],
    [isCraftTalk && !form.webhookUrl.trim(), "Укажите Webhook URL CraftTalk"],
    [isCraftTalk && isNew && !form.webhookToken.trim(), "Укажите Webhook token CraftTalk"],
    [!queue.id, "Выберите папку для новых обращений (очередь)"],
    [isNewFolder(queue) && !queue.title.trim(), "Введите название новой папки очереди"],
    [!isCraftTalk && !archive.id, "Выберите папку для обработанных обращений"],
    [isNewFolder(archive) && !archive.title.trim(), "Введите название новой папки для обработанных обращений"],
    [
      queueFolder?.folder.visibility === "strict_members",
      "Папка для новых обращений должна быть видна всем участникам пространства",
    ],
    [
      archive.id !== "" && archive.id === queue.id && !isNewFolder(queue),
      "Папка для обработанных обращений должна отличаться от очереди",
    ],
  ];
  const complaint = complaints.find(([isWrong]) => isWrong);
  if (complaint) throw new Error(complaint[1]);
}

/** Throws when the settings of a web chat are wrong. What is undefined is not sent, and stays as it is stored. */
export function bridgeSettings(form: BridgeForm, queueId: string): BridgeSettings {
  const hasBot = !["sip", "webchat", "crafttalk"].includes(form.provider);
  return {
    title: form.title.trim() || undefined,
    provider_bot_id: (hasBot && form.botId.trim()) || undefined,
    secret_values: secretsOf(form),
    config: configOf(form),
    routing_mode: "public_space_group",
    default_space_folder_id: queueId,
  };
}

function configOf(form: BridgeForm): Record<string, string> | undefined {
  if (form.provider === "webchat") return buildWebchatBridgeConfig(form.webChat);
  if (form.provider === "crafttalk") return { webhook_url: form.webhookUrl.trim() };
  if (form.provider !== "sip") return undefined;
  const { sip_account_id = "", sip_trunk_id = "" } = callSourceOf(form.source);
  return {
    sip_account_id,
    sip_trunk_id,
    match_any_did: form.anyExtension ? "true" : "",
    did_or_extension: form.anyExtension ? "" : form.extension.trim(),
  };
}

function secretsOf(form: BridgeForm): Record<string, string> | undefined {
  const [name, typed] =
    form.provider === "webchat"
      ? ["identity_hs256_secret", form.identitySecret]
      : form.provider === "crafttalk"
        ? ["webhook_token", form.webhookToken]
        : ["token", form.provider === "sip" ? "" : form.botToken];
  const secret = typed.trim();
  return secret ? { [name]: secret } : undefined;
}
