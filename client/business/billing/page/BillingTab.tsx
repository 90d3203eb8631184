/*
 * Defines the billing tab of a space and lays out its parts. A manager gets the full section,
 * which reads the account once and hands the same facts down to every card, so the cards do not
 * read it themselves. Failures also arrive here and are shown at the top, in the tariff picker or
 * in the payer's dialog. A notice left in the navigation state tells why the person was sent here,
 * and decides which banner stands above the cards.
 */
import { useState } from "react";
import { isOnPremiseMode } from "../../../core/config/runtimeConfig.ts";
import { navigation } from "../../../frame/navigation/navigationState.ts";
import { SectionStatus } from "../../../look/administration/SectionStatus.tsx";
import { Button } from "../../../look/controls/Button.tsx";
import { Banner } from "../../../look/status/Banner.tsx";
import { RetryBanner } from "../../../look/status/RetryBanner.tsx";
import { useApp, useSlice } from "../../../runtime/context.ts";
import type { SpaceTab } from "../../../spaces/page/SpaceTab.ts";
import type { SpaceFacts } from "../../../spaces/page/useSpaceFacts.ts";
import { TariffPicker } from "../tariffs/TariffPicker.tsx";
import { tariffChoices } from "../tariffs/tariffRules.ts";
import { useTariffs } from "../tariffs/useTariffs.ts";
import { type AccountFacts, forgetBillingError } from "../spaceBilling.ts";
import { useSpaceBilling } from "../useSpaceBilling.ts";
import { BalanceFigures } from "./BalanceFigures.tsx";
import { FailureBanner } from "./FailureBanner.tsx";
import { InvoiceList } from "./InvoiceList.tsx";
import { OptionRows } from "./OptionRows.tsx";
import { PayerRow } from "./PayerRow.tsx";
import { TariffCard } from "./TariffCard.tsx";
import { TokenTopUp } from "./TokenTopUp.tsx";
import "./billing.css";

export const billingTab: SpaceTab = {
  id: "billing",
  label: "Биллинг",
  // On premise nobody is offered the tab. Elsewhere a manager has it at all times, and other
  // members only while the space is suspended.
  isOffered: ({ isManager, space }) => !isOnPremiseMode() && (isManager || space.billing_status === "suspended"),
  // Members who are not managers get a plain card, so the section and its reading of the account
  // are never mounted for them.
  Section: (facts) => (facts.isManager ? <BillingSection {...facts} /> : <SuspensionCard />),
};

function SuspensionCard() {
  return (
    <section className="card billingSuspension">
      <h3>Пространство приостановлено</h3>
      <p>Попросите владельца оплатить текущий баланс, чтобы продолжить работу.</p>
    </section>
  );
}

function BillingSection({ spaceId, busy }: SpaceFacts) {
  const app = useApp();
  const { account, error, readError, reload } = useSpaceBilling(spaceId);
  // The notice belongs to the panel of space details; with another panel or none it is undefined
  // and no banner appears.
  const notice = useSlice(navigation, ({ detailsPanel }) =>
    detailsPanel?.type === "space-details" ? detailsPanel.billingNotice : undefined,
  );
  const tariffs = useTariffs();
  const choices = tariffChoices(account, tariffs);
  const [choosingTariff, setChoosingTariff] = useState(false);
  // The picker shows the same error as this page, so an old one is dropped before it opens.
  const chooseTariff = () => {
    forgetBillingError(app);
    setChoosingTariff(true);
  };

  // The hooks stand above this return because React needs them in the same order on each render,
  // with an account or without.
  if (!account) {
    return <SectionStatus waitingText="Загрузка биллинга..." error={readError} onRetry={reload} />;
  }
  const facts = { spaceId, account, busy };
  // The payment may come while the notice stands here.
  const awaitsMembers = notice === "member_add_payment_required" && (account.usage.pending_member_add_kopecks ?? 0) > 0;
  // A failed reading with an account at hand adds a retry banner and leaves the figures in place.
  // The tariff card gets no onChange when there is neither an upgrade nor a downgrade, which hides
  // its button.
  return (
    <div className="billingParts">
      {readError && <RetryBanner onRetry={reload}>{readError}</RetryBanner>}
      {error && <FailureBanner text={error} />}
      {awaitsMembers && (
        <Banner variant="warning" className="billingNotice">
          <strong>Добавление участников ожидает оплаты</strong>
          Выбранные участники будут добавлены в пространство только после оплаты. Можно скачать счет или оплатить картой
          прямо здесь.
        </Banner>
      )}
      {notice === "tariff_user_limit_exceeded" && <TariffLimitNotice {...facts} onChange={chooseTariff} />}
      <BalanceFigures {...facts} />
      <OptionRows {...facts} awaitsMembers={awaitsMembers} />
      <TariffCard
        {...facts}
        onChange={choices.upgrades.length + choices.downgrades.length > 0 ? chooseTariff : undefined}
      />
      <TokenTopUp {...facts} />
      <PayerRow {...facts} error={error} />
      <InvoiceList {...facts} />
      {choosingTariff && (
        <TariffPicker
          {...facts}
          {...choices}
          tariffs={tariffs}
          error={error}
          onClose={() => setChoosingTariff(false)}
        />
      )}
    </div>
  );
}

/** Of the tariff that was too small: another one may have more room. */
function TariffLimitNotice({ account, busy, onChange }: AccountFacts & { onChange: () => void }) {
  const planId = account.period.tariff_plan_id;
  // State keeps the plan of the first render, while planId follows the account. If the notice
  // appears on plan A and the space moves to plan B, the two differ and the notice goes away,
  // though the navigation state still holds it.
  const [refusingPlanId] = useState(planId);
  if (planId !== refusingPlanId) return null;
  return (
    <Banner
      variant="danger"
      className="billingNotice"
      action={
        <Button disabled={busy} onClick={onChange}>
          Сменить тариф
        </Button>
      }
    >
      <strong>Текущий тариф не позволяет добавить столько участников</strong>
      Выберите тариф с большим лимитом пользователей, затем вернитесь к добавлению участников.
    </Banner>
  );
}
