export interface ImageEditCapabilities {
  enabled: boolean;
  can_generate?: boolean;
  /** The space that pays. Absent when the user has to choose among `spaces`. */
  owning_space_id?: string;
  spaces?: { id: string; title: string }[];
}

export interface ImageEditJob {
  id: string;
  status: "queued" | "processing" | "settling" | "completed" | "failed" | "reconciliation";
  error_code?: string;
  charged?: boolean;
  weighted_tokens?: number;
}
