/*
 * Builds the sample bridges of the bank's space as a map from bridge id to record. Each entry of
 * the list states only what is special to it, and sampleBridges fills in the rest.
 */
import { sampleId } from "../../sample/facts.ts";
import { BANK_SPACE_ID } from "../../sample/groupScripts.ts";
import type { StoredBridge } from "./bridges.ts";
import { QUEUES } from "./sampleQueues.ts";

/**
 * The title is required because the id may be made from it.
 */
type SampleBridge = Pick<StoredBridge, "provider" | "title"> & Partial<StoredBridge>;

const BRIDGES: SampleBridge[] = [
  {
    id: sampleId("bridge site"),
    provider: "webchat",
    title: "Сайт банка",
    config: {
      calls_enabled: "true",
      uploads_enabled: "true",
      allowed_origins: "https://severbank.example",
      upload_max_mb: "10",
      launcher: "default",
      placement: "right",
      theme: "velmo",
      welcome_text: "Здравствуйте! Чем помочь?",
      identity_mode: "anonymous_or_signed",
      context_metadata_allowlist: "page,title,locale",
      display_title: "Северный банк",
      channel_links: JSON.stringify([
        { label: "Горячая линия", kind: "phone", url: "tel:+78005550142" },
        { label: "Почта", kind: "email", url: "mailto:help@severbank.example" },
      ]),
    },
  },
  {
    provider: "sip",
    title: "Горячая линия",
    config: {
      sip_account_id: "",
      sip_trunk_id: sampleId("sip trunk head office"),
      match_any_did: "",
      did_or_extension: "200",
    },
  },
  { provider: "telegram", title: "Бот поддержки", botId: "severbank_help_bot" },
  { provider: "vk_private_messages", title: "Сообщество банка", isDisabled: true },
];

export function sampleBridges(): Map<string, StoredBridge> {
  return new Map(
    BRIDGES.map((bridge) => {
      // Bridges without an id of their own are told apart by title alone, so two of them must not
      // share one.
      const id = bridge.id ?? sampleId(`bridge ${bridge.title}`);
      const rest = { botId: "", queueId: QUEUES.support.id, config: {}, hasSecret: true, photoVersion: 0 };
      // Later spreads win: the telegram entry keeps its botId but takes the support queue and the
      // empty config from the defaults. The id and space come last, so no entry can override them.
      return [id, { ...rest, ...bridge, id, spaceId: BANK_SPACE_ID }];
    }),
  );
}
