/*
 * Shows how much of the space's LLM tokens is used, as text and as a bar.
 */
import { Progress } from "../../../look/status/Progress.tsx";
import type { SpaceBilling } from "../../../records/billing.ts";
import { tokenUsagePercent, tokenUsageUsedText } from "../billingRules.ts";

export function TokenMeter({ account: { usage } }: { account: SpaceBilling }) {
  // A combined limit of zero is passed over just like a missing one, and the space's own limit is
  // used.
  const limit = usage.combined_token_limit || usage.space_token_limit;
  const used = usage.used_weighted_tokens;
  return (
    <div className="meter">
      <span>LLM-токены</span>
      <b>Использовано {tokenUsageUsedText(limit, used)}</b>
      <Progress label="Использовано LLM-токенов" percent={Math.round(tokenUsagePercent(limit, used))} />
    </div>
  );
}
