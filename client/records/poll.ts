export interface PollOption {
  id: string;
  text: string;
  voter_count?: number;
}

/** A poll as this user sees it. */
export interface Poll {
  id: string;
  question: string;
  options: PollOption[];
  anonymous?: boolean;
  multiple_answers?: boolean;
  quiz?: boolean;
  correct_option_id?: string;
  explanation?: string;
  closed?: boolean;
  can_vote?: boolean;
  can_close?: boolean;
  results_visible?: boolean;
  total_voters?: number;
  selected_option_ids?: string[];
  /** Of this user's ballot. */
  ballot_revision: number;
  /** Of the whole poll. A lower one never replaces a higher one. */
  revision: number;
}

export interface PollVoter {
  user_id: string;
  display_name?: string;
}
