import { asList, asRecord, asText, trimmedText } from "../../../shared/untrusted.ts";
import { plural, type PluralForms } from "../../look/plural.ts";
import type { Mention, Message, MessagePart } from "../../records/message.ts";

export interface ToolCard {
  kind: "auth_required" | "selection_required";
  title: string;
  provider: string;
  message: string;
  /** Empty unless it is a web address. */
  auth_url: string;
  action_label: string;
  allow_skip: boolean;
  skip_label: string;
  options: { calendar_title: string; account_label: string }[];
}

/** What the user asked of the assistant, ready to be sent again. */
export interface ResendableRequest {
  body: string;
  mentions?: readonly Mention[];
  parts: MessagePart[];
}

const RESEARCH_DEFAULTS = {
  research_mode: "deep",
  research_profile: "company_sales_osint",
  research_budget: "standard",
};
const FACTS: PluralForms = ["факт", "факта", "фактов"];
const RESEARCH_CONNECTORS = ["bitrix24", "headhunter"];

/** What an assistant has done so far, one line a step. */
export function assistantStatusLines(parts: readonly MessagePart[]): string[] {
  return visibleParts(parts, "status", "research_progress")
    .map(({ type, text, data }) => {
      const found =
        type === "research_progress"
          ? [
              counted(data?.source_count, "источн."),
              counted(data?.evidence_count, plural(Number(data?.evidence_count), FACTS)),
            ]
          : [];
      return [text?.trim(), ...found].filter(Boolean).join(" · ");
    })
    .filter(Boolean);
}

export function thinkingText(parts: readonly MessagePart[]): string {
  return visibleParts(parts, "thinking")
    .map(({ text }) => text ?? "")
    .join("");
}

export function actionableToolCards(parts: readonly MessagePart[]): ToolCard[] {
  return visibleParts(parts, "tool_card").flatMap(({ data = {} }) => {
    const { kind } = data;
    if (kind !== "auth_required" && kind !== "selection_required") return [];
    return {
      kind,
      title: trimmedText(data.title),
      provider: trimmedText(data.provider),
      message: trimmedText(data.message),
      auth_url: webAddress(data.auth_url),
      action_label: trimmedText(data.action_label),
      allow_skip: data.allow_skip === true,
      skip_label: trimmedText(data.skip_label),
      options: asList(data.options)
        .map(asRecord)
        .map((option) => ({
          calendar_title: trimmedText(option.calendar_title),
          account_label: trimmedText(option.account_label),
        })),
    };
  });
}

export function latestResearchRun(parts: readonly MessagePart[]): { runId: string; status: string } {
  const data = parts.findLast(({ type }) => type === "research_progress" || type === "research_summary")?.data;
  return { runId: asText(data?.run_id), status: asText(data?.status) };
}

/** Not every server marks it, but a deep research can always do without its connectors. */
export function canSkipToolAuth({ allow_skip, provider, message }: ToolCard): boolean {
  const text = message.toLowerCase();
  const isResearch = text.includes("deep research") || (text.includes("глубок") && text.includes("исследован"));
  return allow_skip || (RESEARCH_CONNECTORS.includes(provider.toLowerCase()) && isResearch);
}

/** The body stays as it was sent: the mentions count their places in it. */
export function lastOwnResendableMessage(messages: readonly Message[], userId: string): ResendableRequest | undefined {
  const own = messages.findLast(
    ({ sender_is_virtual, sender_id, body }) => !sender_is_virtual && sender_id === userId && body.trim(),
  );
  const parts = own?.parts?.filter(({ type }) => type === "agent_options") ?? [];
  return own && { body: own.body, mentions: own.mentions, parts };
}

export function withSkippedConnector(request: ResendableRequest, provider: string): ResendableRequest {
  const options = request.parts.length > 0 ? request.parts.map(({ data }) => data) : [{}];
  const parts = options.map((data): MessagePart => {
    const skipped = [...asList(data?.research_skip_connectors), provider].map((name) =>
      trimmedText(name).toLowerCase(),
    );
    const research_skip_connectors = [...new Set(skipped)].filter(Boolean);
    return { type: "agent_options", data: { ...RESEARCH_DEFAULTS, ...data, research_skip_connectors } };
  });
  return { ...request, parts };
}

function visibleParts(parts: readonly MessagePart[], ...types: MessagePart["type"][]): MessagePart[] {
  return parts.filter(({ type, data }) => types.includes(type) && data?.visible !== false);
}

function counted(count: unknown, unit: string): string {
  return typeof count === "number" && count > 0 ? `${count} ${unit}` : "";
}

/** Any message can carry a card, and its address is opened in a window that knows ours: no other scheme may pass. */
function webAddress(value: unknown): string {
  const url = URL.parse(trimmedText(value));
  return url?.protocol === "https:" || url?.protocol === "http:" ? url.href : "";
}
