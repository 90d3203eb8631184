import type { JsonRecord } from "./json.ts";
import type { UserProfile } from "./user.ts";

export type AgentVisibilityMode = "private" | "space_public" | "global_public";
export type AgentTriggerMode = "every_message" | "mentioned_only";
export type AgentModelTier = "default" | "medium" | "large";
export type AgentLifecycleStatus = "active" | "disabled" | "setup_failed";
export type ResearchMode = "auto" | "never" | "always";
export type ResearchProfile = "auto" | "general" | "company_sales_osint";
export type ResearchBudget = "quick" | "standard" | "exhaustive";

/** An AI agent. Its secrets are write-only: the server tells only that one is stored. */
export interface VirtualUser {
  virtual_user: {
    user_id: string;
    user?: Omit<UserProfile, "id"> & { user_id: string };
    space_id: string;
    creator_user_id?: string;
    controller_key?: string;
    visibility_mode: AgentVisibilityMode;
    lifecycle_status: AgentLifecycleStatus;
    last_controller_status_hint?: AgentLifecycleStatus;
  };
  /** False counts as disabled, whatever the lifecycle status. */
  enabled?: boolean;
  prompt?: string;
  greeting_message?: string;
  trigger_mode?: AgentTriggerMode;
  model_tier?: AgentModelTier;
  research_mode?: ResearchMode;
  research_profile?: ResearchProfile;
  research_budget?: ResearchBudget;
  skill_ids?: string[];
  tool_ids?: string[];
  mcp_server_ids?: string[];
  tool_attachments?: { tool_id: string; config?: JsonRecord; credential?: { credential_id?: string } }[];
  mcp_server_attachments?: { mcp_server_id: string; config?: JsonRecord; credential?: { credential_id?: string } }[];
  bitrix_app_settings?: { portal?: string; client_id?: string; has_client_secret?: boolean };
  current_bitrix_connection?: { status?: string; bitrix_user_name?: string; bitrix_user_email?: string };
  telegram?: { username?: string; privacy?: boolean; api_host?: string };
  discoverable_by_user_ids?: string[];
  human_in_loop_enabled?: boolean;
  human_in_loop_message?: string;
  send_memo_with_messages?: boolean;
  show_work_progress?: boolean;
  show_thinking?: boolean;
}

/** The program that runs an agent. */
export interface AgentController {
  key: string;
  title: string;
  description?: string;
  service_base_url?: string;
  status: string;
  auth_mode?: string;
  capabilities?: Record<string, boolean | undefined>;
  created_at?: string;
  updated_at?: string;
}

export interface BotDefinition {
  key: string;
}

interface AgentResource {
  id: string;
  key: string;
  title: string;
  description?: string;
  /** "internal" for what is built in. */
  scope_type?: string;
}

export interface AgentSkill extends AgentResource {
  when_to_use?: string;
  prompt_markdown?: string;
  required_tool_ids?: string[];
  status?: "active" | "disabled";
}

export interface AgentTool extends AgentResource {
  execution_type?: string;
}

export interface McpServer extends AgentResource {
  server_url: string;
  config?: JsonRecord;
  status?: "active" | "disabled";
}

/** What the agents of a space may be given. */
export interface AgentCapabilities {
  skills?: AgentSkill[];
  tools?: AgentTool[];
  mcp_servers?: McpServer[];
  bitrix_oauth_redirect_uri?: string;
  /** By controller key. */
  bitrix_oauth_redirect_uris?: Record<string, string>;
}
