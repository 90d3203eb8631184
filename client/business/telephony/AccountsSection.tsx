import { useEffect, useRef } from "react";
import { PageSection } from "../../look/administration/AdminPage.tsx";
import { RecordRow, StatusPill } from "../../look/administration/RecordRow.tsx";
import { Button } from "../../look/controls/Button.tsx";
import { PhoneGlyph, RefreshGlyph } from "../../look/icons/glyphs.ts";
import { Banner } from "../../look/status/Banner.tsx";
import { Chip } from "../../look/status/Chip.tsx";
import { EmptyState } from "../../look/status/EmptyState.tsx";
import type { SipAccount } from "../../records/telephony.ts";
import { useApp } from "../../runtime/context.ts";
import { AccountEditor } from "./AccountEditor.tsx";
import { byLabel, sipAccountLabel } from "./callSourceRules.ts";
import { DeleteButton } from "./DeleteButton.tsx";
import { type RegistrationStatus, sipRegistrationStatus } from "./registrationRules.ts";
import type { TelephonyFacts } from "./TelephonyFacts.ts";
import { handleMakeSipAccountDefault } from "./telephonyActions.ts";
import type { Registrations } from "./useRegistrations.ts";

interface AccountsSectionProps {
  facts: TelephonyFacts;
  registrations: Registrations;
  /** None while the form is for a new account. */
  edited: SipAccount | undefined;
  onEdit(id: string): void;
}

const PILL_STATES = { active: "active", error: "error", muted: undefined } as const;

export function AccountsSection({ facts, registrations, edited, onEdit }: AccountsSectionProps) {
  const { sip_accounts: accounts = [], settings } = facts.telephony;
  const editedId = edited?.id ?? "";
  const defaultId = accounts.find((account) => account.is_default_outbound)?.id;
  const list = useRef<HTMLUListElement>(null);
  const lastEditedId = useRef("");
  const lastDefaultId = useRef(defaultId);

  function returnFocusTo(accountId = "") {
    if (document.activeElement !== document.body) return;
    list.current?.querySelector<HTMLElement>(`[data-account="${accountId}"] button`)?.focus();
  }

  // The editor takes the focus with it when it closes, and so does the button that made an account the default.
  useEffect(() => {
    if (!editedId) returnFocusTo(lastEditedId.current);
    lastEditedId.current = editedId;
  }, [editedId]);
  useEffect(() => {
    if (defaultId !== lastDefaultId.current) returnFocusTo(defaultId);
    lastDefaultId.current = defaultId;
  }, [defaultId]);

  return (
    <PageSection
      title="SIP-регистрации"
      hint={
        <>
          Статус обновляется автоматически каждые 5 секунд.
          <br />
          Каждая регистрация задает SIP-логин для приема и отправки звонков через Велмо.
        </>
      }
      action={
        <Button icon={RefreshGlyph} disabled={registrations.refreshing} onClick={registrations.refresh}>
          {registrations.refreshing ? "Обновление…" : "Обновить статус"}
        </Button>
      }
    >
      {registrations.failed && <Banner variant="warning">Не удалось обновить статус. Повторим автоматически.</Banner>}
      <div className="card recordCard">
        <AccountEditor key={editedId} facts={facts} account={edited} onClose={() => onEdit("")} />
        {accounts.length === 0 ? (
          <EmptyState
            title="Пока нет SIP-аккаунтов"
            text="Добавьте первую SIP-регистрацию, чтобы затем настроить входящие привязки и исходящие звонки."
          />
        ) : (
          <ul ref={list} aria-label="SIP-аккаунты">
            {byLabel(accounts).map((account) => (
              <AccountRow
                key={account.id}
                account={account}
                status={sipRegistrationStatus(account, registrations.now, settings?.enabled)}
                isEdited={account === edited}
                busy={facts.busy}
                onEdit={() => onEdit(account.id)}
              />
            ))}
          </ul>
        )}
      </div>
    </PageSection>
  );
}

interface AccountRowProps {
  account: SipAccount;
  status: RegistrationStatus;
  isEdited: boolean;
  busy: boolean;
  onEdit(): void;
}

function AccountRow({ account, status, isEdited, busy, onEdit }: AccountRowProps) {
  const app = useApp();
  const { id, label, sip_username, effective_sip_uri, register_enabled, registration_error } = account;
  const isDefault = account.is_default_outbound;
  return (
    <RecordRow
      aria-current={isEdited || undefined}
      data-account={id}
      picture={
        <span className="listRowIcon">
          <PhoneGlyph />
        </span>
      }
      title={
        <>
          {label}
          {isDefault && <Chip variant="info">По умолчанию</Chip>}
          <StatusPill state={PILL_STATES[status.tone]}>{status.label}</StatusPill>
        </>
      }
      lines={
        <>
          <small>
            <code>{sip_username}</code>
            {effective_sip_uri && (
              <>
                {" · "}
                <code>{effective_sip_uri}</code>
              </>
            )}
          </small>
          <small>
            Проверено: {timeOfDay(account.registration_checked_at)}
            {status.registered && ` · Действует до: ${timeOfDay(account.last_registration_expires_at)}`}
          </small>
          {register_enabled && registration_error && (
            <small className="recordError">Ошибка регистрации: {registration_error}</small>
          )}
        </>
      }
    >
      <div className="recordActions">
        <Button variant="quiet" size="small" disabled={busy} onClick={onEdit}>
          Изменить
        </Button>
        {!isDefault && (
          <Button
            variant="quiet"
            size="small"
            disabled={busy}
            onClick={() => void handleMakeSipAccountDefault(app, account)}
          >
            Сделать основным
          </Button>
        )}
        <DeleteButton kind="account" id={id} name={sipAccountLabel(account)} busy={busy} />
      </div>
    </RecordRow>
  );
}

function timeOfDay(time: string | undefined): string {
  const date = new Date(time ?? "");
  return Number.isNaN(date.getTime()) ? "—" : date.toLocaleTimeString("ru-RU");
}
