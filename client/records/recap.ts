/** What a meeting came to, with its transcript. The server keeps it beside the Markdown file that it posts. */
export interface MeetingRecap {
  version: 1;
  /** Names this state: a new summary gives a new one. */
  revision: string;
  title: string;
  /** A date, or a date with a time. */
  date: string;
  /** Of the recording, in sound or picture. */
  media_url?: string;
  /** With "verified", the times of the turns have been aligned with the sound. */
  timing?: string;
  /** In spoken order. */
  turns: RecapTurn[];
  participants: string[];
  /** By position in `participants`. */
  participant_profiles?: RecapProfile[];
  recap: {
    overview: string;
    topics: RecapTopic[];
    /** The summary may lack items or links. */
    incomplete?: boolean;
    sources_incomplete?: boolean;
  };
  notices?: string[];
  summary_status?: string;
  summary_retry_available?: boolean;
  /** When the server tries again by itself. */
  summary_next_retry_at?: string;
}

export interface RecapTurn {
  id: string;
  speaker: string;
  text: string;
  start_seconds?: number;
}

export interface RecapProfile {
  name: string;
  user_id?: string;
  avatar_url?: string;
}

export interface RecapTopic {
  id: string;
  title: string;
  items: RecapItem[];
  /** The stretches of the transcript that belong to it. */
  ranges: RecapTopicRange[];
}

/** Two turns, both inclusive. */
export interface RecapTopicRange {
  first: string;
  last: string;
}

export interface RecapItem {
  id: string;
  /** "decision", "open_question", "contradiction", "action" or another one. */
  kind: string;
  text: string;
  /** The turns that it rests on, the main one first. */
  turn_ids: string[];
  owner?: string;
  deadline?: string;
  status?: string;
}
