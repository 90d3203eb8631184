export interface ImportAuthorMapping {
  provider_chat_id: string;
  provider_user_id: string;
  display_name?: string;
  username?: string;
  mapped_user_id?: string;
  mapping_kind: "existing_user" | "auto_create_shadow";
}

export interface ImportTopicMapping {
  provider_chat_id: string;
  provider_thread_id: string;
  title?: string;
  /** The topic was recognised only by indirect signs. */
  weak_identity?: boolean;
  target_conversation_id?: string;
  mapping_kind: "existing_chat" | "create_public" | "create_standard";
}

export interface TelegramImportCounts {
  chats: number;
  topics: number;
  authors: number;
  messages: number;
  media: number;
  imported_messages: number;
  duplicate_messages: number;
  restored_messages: number;
  backfilled_media: number;
  skipped_messages: number;
  failed_messages: number;
  rolled_back_messages: number;
  rolled_back_media: number;
}

export interface TelegramImportJob {
  id: string;
  owner_user_id?: string;
  target_conversation_id?: string;
  target_space_id?: string;
  target_space_folder_id?: string;
  mode: "conversation" | "forum";
  status: "uploading" | "preview" | "running" | "completed" | "failed" | "canceled" | "rolled_back";
  /** "rollback_running" while one runs. */
  rollback_status?: string;
  counts: TelegramImportCounts;
  authors?: ImportAuthorMapping[];
  topics?: ImportTopicMapping[];
  errors?: string[];
  created_at: string;
  updated_at?: string;
  completed_at?: string;
}
