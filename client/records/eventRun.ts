import type { JsonRecord } from "./json.ts";

/** The mailing and attendance workflow of one event. */
export interface EventRun {
  id: string;
  /** "draft", "running", "cancelled" and others. */
  status: string;
  paused?: boolean;
  current_notes?: string;
  stats?: Record<string, number>;
}

export interface EventRecipient {
  id: string;
  first_name?: string;
  last_name?: string;
  phone_masked?: string;
  provider_user_id?: string;
  channel?: string;
  state?: string;
  resolution_status?: string;
  resolution_error?: string;
  attended?: boolean;
  attendance_code?: string;
}

export interface RecipientImportResult {
  created_count: number;
  row_count: number;
  duplicate_count: number;
  errors?: string[];
  recipients?: EventRecipient[];
}

export interface WorkflowValidation {
  errors?: string[];
  warnings?: string[];
}

export interface WorkflowGraph {
  nodes?: { id: string; type: string; label: string; summary?: string }[];
  validation?: WorkflowValidation;
  metadata?: Record<string, string>;
}

export interface CompiledWorkflow {
  graph: WorkflowGraph;
  dsl: JsonRecord;
  validation?: WorkflowValidation;
  repair_attempt?: boolean;
  compiler_source?: string;
  /** It may be started. */
  accepted?: boolean;
  errors?: string[];
}
