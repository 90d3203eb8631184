export type PaymentMethod = "wire_transfer" | "robokassa";
export type InvoiceKind = "subscription" | "token_topup" | "tariff_upgrade" | "member_add" | "contact_center_option";

export interface TariffPlan {
  id: string;
  code: string;
  name: string;
  min_users: number;
  /** Zero means no limit. */
  max_users: number;
  price_per_user_month_kopecks: number;
  /** Null when the plan does not offer the option. */
  contact_center_price_month_kopecks?: number | null;
  per_user_token_limit: number;
  consume_conference_summary_quota?: boolean;
  consume_non_agent_task_quota?: boolean;
}

export interface BillingPeriod {
  tariff_plan_id: string;
  tariff_name: string;
  /** Anything but "trial" is paid. */
  tariff_kind?: string;
  ends_at: string;
  billable_user_count: number;
  max_users: number;
  price_per_user_month_kopecks: number;
  discount_percent?: number;
  per_user_token_limit: number;
  extra_token_price_per_million_kopecks?: number;
  image_input_multiplier?: number;
  image_output_multiplier?: number;
  contact_center_enabled?: boolean;
  contact_center_price_month_kopecks?: number;
}

export interface BillingUsage {
  billing_status?: string;
  /** Negative for a debt. */
  current_balance_kopecks?: number;
  current_subscription_due_kopecks?: number;
  credit_balance_kopecks?: number;
  next_payment_at?: string;
  next_payment_kopecks?: number;
  pending_member_add_user_count?: number;
  pending_member_add_kopecks?: number;
  pending_tariff_name?: string;
  purchased_remaining_tokens?: number;
  combined_token_limit?: number;
  space_token_limit?: number;
  used_weighted_tokens?: number;
}

export interface BillingInvoice {
  id: string;
  kind: InvoiceKind;
  status: "issued" | "pending" | "paid" | "cancelled";
  number: string;
  created_at: string;
  payment_method?: PaymentMethod;
  checkout_url?: string;
  total_kopecks: number;
  subtotal_kopecks?: number;
  discount_kopecks?: number;
  one_time_discount_kopecks?: number;
  credit_kopecks?: number;
  token_topup_millions?: number;
  tariff_name?: string;
  target_tariff_plan_id?: string;
  billable_user_count?: number;
  payer_details?: string;
}

export interface SpaceBilling {
  period: BillingPeriod;
  tariff?: Partial<TariffPlan>;
  usage: BillingUsage;
  invoices?: BillingInvoice[];
  profile?: { billing_contact?: string; pending_tariff_plan_id?: string };
  user_limits?: unknown[];
}
