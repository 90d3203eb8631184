export interface MessageReader {
  user_id: string;
  display_name?: string;
  avatar_url?: string;
  read_at?: string;
}

export interface MessageReadersPage {
  readers?: MessageReader[];
  read_count?: number;
  recipient_count?: number;
  read_by_all?: boolean;
  next_cursor?: string;
}
