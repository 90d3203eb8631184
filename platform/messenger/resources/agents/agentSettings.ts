/*
 * Turns a save request into new agent settings without touching the held ones. changedSettings
 * goes field by field and takes only what the body has, so the caller may store the result or drop
 * it after a refusal. Choices and library ids are checked against known values, and secrets are
 * reduced to a flag or an id.
 */
import { randomUUID } from "node:crypto";
import { Refusal } from "../../http/replies.ts";
import type { RequestBody } from "../../http/requestBody.ts";
import type { Offer } from "./library.ts";
import { knownIds } from "./requests.ts";
import type { AgentSettings } from "./storedAgent.ts";

const TEXTS = ["prompt", "greeting_message", "human_in_loop_message"] as const;
const FLAGS = ["human_in_loop_enabled", "send_memo_with_messages", "show_work_progress", "show_thinking"] as const;
const CHOICES = {
  trigger_mode: ["every_message", "mentioned_only"],
  model_tier: ["default", "medium", "large"],
  research_mode: ["auto", "never", "always"],
  research_profile: ["auto", "general", "company_sales_osint"],
  research_budget: ["quick", "standard", "exhaustive"],
};

/**
 * Tells absent from wrong: a missing field gives undefined, so the caller can fall back, while a
 * model_tier of "huge" is refused.
 */
export function choiceOf<const Value extends string>(body: RequestBody, name: string, values: readonly Value[]) {
  const value = values.find((one) => one === body.text(name));
  if (body.has(name) && !value) throw new Refusal(400, "invalid_request", `Недопустимое значение поля ${name}.`);
  return value;
}

/** What a request leaves out stays. This server calls nobody, so of a secret it keeps only that one was given. */
export function changedSettings(held: AgentSettings, body: RequestBody, offer: Offer): AgentSettings {
  // The copy is shallow, so the lines below replace whole fields and do not alter nested values,
  // which are shared with the held settings.
  const settings = { ...held };
  for (const name of TEXTS) if (body.has(name)) settings[name] = body.text(name);
  for (const name of FLAGS) if (body.has(name)) settings[name] = body.flag(name);
  for (const [name, values] of Object.entries(CHOICES)) {
    if (body.has(name)) Object.assign(settings, { [name]: choiceOf(body, name, values) });
  }
  const lists = [
    ["skill_ids", offer.skills],
    ["tool_ids", offer.tools],
    ["mcp_server_ids", offer.mcp_servers],
  ] as const;
  for (const [name, known] of lists) if (body.has(name)) settings[name] = knownIds(body, name, known);
  if (body.has("discoverable_by_user_ids")) settings.discoverable_by_user_ids = body.texts("discoverable_by_user_ids");
  if (body.has("tool_attachments")) {
    // The list sent replaces the held one: an attachment left out of it is gone. The held list
    // serves only to confirm credential ids.
    settings.tool_attachments = body.records("tool_attachments").map((sent) => attachmentOf(sent, held));
  }
  if (body.has("bitrix_app_settings")) {
    const sent = body.record("bitrix_app_settings");
    // With a held secret and an empty client_secret the flag stays true; adding
    // clear_client_secret makes it false. A new secret sent along with the clearing still gives
    // true.
    const keepsSecret = held.bitrix_app_settings?.has_client_secret === true && !sent.flag("clear_client_secret");
    settings.bitrix_app_settings = {
      portal: sent.text("portal"),
      client_id: sent.text("client_id"),
      has_client_secret: keepsSecret || sent.text("client_secret") !== "",
    };
  }
  return settings;
}

function attachmentOf(sent: RequestBody, held: AgentSettings) {
  const credential = sent.record("credential");
  const keptId = credential.text("credential_id");
  const isNew = credential.record("secret_values").text("token") !== "";
  // An id without a token is accepted only if this agent already holds it, so a credential
  // replaced in the meantime is not revived by an old form.
  if (!isNew && keptId && !held.tool_attachments?.some((one) => one.credential?.credential_id === keptId)) {
    throw new Refusal(409, "credential_not_found", "Сохранённый token уже заменён или удалён. Введите его заново.");
  }
  // A new token gets a new id even if the old one was sent too. With neither, the attachment has
  // no credential.
  const credential_id = isNew ? randomUUID() : keptId;
  return {
    tool_id: sent.text("tool_id"),
    config: sent.record("config").fields,
    credential: credential_id ? { credential_id } : undefined,
  };
}
