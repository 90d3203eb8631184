import { Progress } from "../../../look/status/Progress.tsx";
import type { SpaceBilling } from "../../../records/billing.ts";
import { tokenUsageRemainingPercent, tokenUsageUsedText } from "../billingRules.ts";

/** Filled by what is left. */
export function TokenMeter({ account: { usage } }: { account: SpaceBilling }) {
  const limit = usage.combined_token_limit || usage.space_token_limit;
  const used = usage.used_weighted_tokens;
  return (
    <div className="meter">
      <span>LLM-токены</span>
      <b>Использовано {tokenUsageUsedText(limit, used)}</b>
      <Progress label="Остаток LLM-токенов" percent={Math.round(tokenUsageRemainingPercent(limit, used))} />
    </div>
  );
}
