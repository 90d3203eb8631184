import { useState, type FormEvent } from "react";
import { PageSection } from "../../look/administration/AdminPage.tsx";
import { Button } from "../../look/controls/Button.tsx";
import { SelectField, TextField } from "../../look/controls/Field.tsx";
import { PhoneGlyph } from "../../look/icons/glyphs.ts";
import { EmptyState } from "../../look/status/EmptyState.tsx";
import { useApp } from "../../runtime/context.ts";
import { accountWithLogin, byLabel } from "./callSourceRules.ts";
import { handleCreatePhoneConversation } from "./phoneCall.ts";
import { canPlaceCalls, defaultOutboundAccount } from "./registrationRules.ts";
import type { TelephonyFacts } from "./TelephonyFacts.ts";

/** Managers call by every account, everybody else by their own. */
export function NewCallSection({ facts, now }: { facts: TelephonyFacts; now: number }) {
  const app = useApp();
  const { telephony, isManager, userId, spaceId, busy } = facts;
  const offered = (telephony.sip_accounts ?? []).filter(({ user_id }) => isManager || user_id === userId);
  const [number, setNumber] = useState("");
  // Holds once made: nobody is to call by another number because a registration has lapsed.
  const [chosenId, setChosenId] = useState("");
  const chosen = offered.find(({ id }) => id === chosenId) ?? defaultOutboundAccount(offered, now);
  if (chosen && chosen.id !== chosenId) setChosenId(chosen.id);
  const canCall = Boolean(number.trim() && chosen && canPlaceCalls(chosen, now));

  if (!telephony.settings?.enabled) {
    return (
      <EmptyState
        className="card"
        icon={PhoneGlyph}
        title="Исходящие звонки станут доступны после активации PBX"
        text="Сохраните провайдера и SIP-домен выше, затем добавьте хотя бы один SIP-аккаунт пользователя."
      />
    );
  }

  function call(event: FormEvent) {
    event.preventDefault();
    if (!canCall) return;
    const phoneNumberOrExtension = number.trim();
    void handleCreatePhoneConversation(app, {
      spaceId,
      sipAccountId: chosen?.id,
      phoneNumberOrExtension,
      startCall: true,
    });
  }

  return (
    <PageSection
      title="Новый телефонный звонок"
      hint="Создайте отдельный telephony-диалог и сразу инициируйте исходящий звонок через выбранный SIP-аккаунт."
    >
      <form className="card formCard" aria-label="Новый телефонный звонок" noValidate onSubmit={call}>
        <div className="formGrid">
          <TextField
            label="Номер"
            placeholder="+7999..."
            type="tel"
            autoComplete="off"
            value={number}
            onChange={({ target }) => setNumber(target.value)}
          />
          <SelectField
            label="SIP-аккаунт"
            value={chosen?.id ?? ""}
            disabled={offered.length === 0}
            onChange={({ target }) => setChosenId(target.value)}
          >
            {offered.length === 0 && <option value="">Нет доступных SIP-аккаунтов</option>}
            {byLabel(offered).map((account) => {
              const isReady = canPlaceCalls(account, now);
              return (
                <option key={account.id} value={account.id} disabled={!isReady}>
                  {accountWithLogin(account)}
                  {!isReady && " · недоступен"}
                </option>
              );
            })}
          </SelectField>
        </div>
        <div className="buttonRow buttonRow-end">
          <Button type="submit" icon={PhoneGlyph} disabled={busy || !canCall}>
            Создать диалог и позвонить
          </Button>
        </div>
      </form>
    </PageSection>
  );
}
