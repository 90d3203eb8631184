export type BridgeProvider =
  | "telegram"
  | "webchat"
  | "crafttalk"
  | "max"
  | "sip"
  | "vk_private_messages"
  | "vk_mentions";

/** The way in which requests from an outside channel reach a queue of a space. */
export interface ServiceBridge {
  id: string;
  provider: BridgeProvider;
  title: string;
  status?: string;
  last_status_hint?: string;
  provider_bot_id?: string;
  default_space_folder_id?: string;
  routing_mode?: string;
  /** The keys depend on the provider. */
  config?: Record<string, string>;
}

export interface BridgeRecord {
  bridge: ServiceBridge;
  /** Sent once, after creation or rotation. */
  api_token?: string;
}
