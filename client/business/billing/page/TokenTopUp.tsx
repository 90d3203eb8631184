/*
 * Sells extra tokens for a space: a slider sets the amount in millions, and the price beside it
 * follows at once. The chosen amount lives only in this component and is sent to the endpoint when
 * a payment button is pressed. The price shown is worked out here from the period's rate, while
 * the request carries the amount and no price.
 */
import { useState } from "react";
import { apiCreateTokenTopupCheckout, apiCreateTokenTopupWireInvoice } from "../../../core/endpoints/billing.ts";
import { Slider } from "../../../look/controls/Slider.tsx";
import { useApp } from "../../../runtime/context.ts";
import {
  formatRubles,
  formatTokenCount,
  roundTokenTopupMillions,
  TOKEN_TOPUP_MAX_MILLIONS,
  TOKEN_TOPUP_STEP_MILLIONS,
} from "../billingRules.ts";
import { buyInvoice } from "../purchases.ts";
import type { AccountFacts } from "../spaceBilling.ts";
import { PaymentButtons } from "./PaymentButtons.tsx";

export function TokenTopUp({ spaceId, account: { period, usage }, busy }: AccountFacts) {
  const app = useApp();
  // Starts at one step, which is also the slider's lowest position.
  const [millions, setMillions] = useState(TOKEN_TOPUP_STEP_MILLIONS);
  // Kopecks for one million tokens. At a rate of 5000, an amount of 30 gives 150000 kopecks, which
  // is 1500 rubles.
  const price = period.extra_token_price_per_million_kopecks ?? 0;
  // The multipliers 10 and 30 are shown only when the period has none of its own. The text of the
  // purchase line names 10 million outright while its price uses the step constant, so the two
  // must be kept equal. The slider's value goes through the rounding rule as text before it is
  // stored.
  return (
    <section className="card billingCard">
      <div>
        <h3>Дополнительные LLM токены</h3>
        <p>
          Текущий баланс: <b>{formatTokenCount(usage.purchased_remaining_tokens)} базовых токенов</b>
        </p>
        <p>Внимание! Расширенные модели потребляют токены с повышенным коэффициентом в зависимости от модели</p>
        <p>
          Редактирование фото с ИИ: вход ×{period.image_input_multiplier ?? 10}, выход ×
          {period.image_output_multiplier ?? 30}. Ставки зафиксированы на текущий период.
        </p>
        <p>
          Покупка: <b>{formatRubles(price * TOKEN_TOPUP_STEP_MILLIONS)}</b> за 10 млн. токенов базовой модели
        </p>
      </div>
      <div>
        <div className="topUpAmount">
          <span>{millions} млн</span>
          <span>{formatRubles(price * millions)}</span>
        </div>
        <Slider
          label="Миллионы токенов"
          hideLabel
          value={millions}
          min={TOKEN_TOPUP_STEP_MILLIONS}
          max={TOKEN_TOPUP_MAX_MILLIONS}
          step={TOKEN_TOPUP_STEP_MILLIONS}
          disabled={busy}
          onChange={(value) => setMillions(roundTokenTopupMillions(String(value)))}
        />
        <div className="topUpScale">
          <span>{TOKEN_TOPUP_STEP_MILLIONS} млн</span>
          <span>{TOKEN_TOPUP_MAX_MILLIONS} млн</span>
        </div>
        <PaymentButtons
          purpose="Покупка токенов"
          busy={busy}
          onPay={(method) =>
            void buyInvoice(app, spaceId, method, (token) =>
              (method === "wire_transfer" ? apiCreateTokenTopupWireInvoice : apiCreateTokenTopupCheckout)(
                token,
                spaceId,
                millions,
              ),
            )
          }
        />
      </div>
    </section>
  );
}
