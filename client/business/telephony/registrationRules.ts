import type { SipAccount, SpaceTelephony } from "../../records/telephony.ts";

export interface RegistrationStatus {
  readonly label: string;
  readonly tone: "active" | "muted" | "error";
  /** Calls can be placed by it. */
  readonly registered: boolean;
}

/** An older check says nothing of now. */
const SIP_STATUS_STALE_MS = 60_000;
/** The clocks of two machines may differ by this much. */
const CLOCK_SLACK_MS = 30_000;

const UNKNOWN: RegistrationStatus = { label: "Статус неизвестен", tone: "muted", registered: false };
const OFF: RegistrationStatus = { label: "Отключён", tone: "muted", registered: false };

/** A space without settings is judged as if its telephony were on. */
export function sipRegistrationStatus(account: SipAccount, now: number, isEnabled = true): RegistrationStatus {
  if (!isEnabled || !account.active) return OFF;
  if (!account.register_enabled) return { label: "Регистрация не требуется", tone: "muted", registered: false };
  const age = now - Date.parse(account.registration_checked_at ?? "");
  if (!(age <= SIP_STATUS_STALE_MS && age >= -CLOCK_SLACK_MS)) return UNKNOWN;
  switch (account.registration_status) {
    case "registered":
      return Date.parse(account.last_registration_expires_at ?? "") > now
        ? { label: "Зарегистрирован", tone: "active", registered: true }
        : UNKNOWN;
    case "registering":
      return { label: "Регистрация…", tone: "muted", registered: false };
    case "failed":
      return { label: "Ошибка регистрации", tone: "error", registered: false };
    case "disabled":
      return OFF;
    default:
      return UNKNOWN;
  }
}

export function canPlaceCalls(account: SipAccount, now: number, isEnabled?: boolean): boolean {
  const { registered } = sipRegistrationStatus(account, now, isEnabled);
  return Boolean(account.active) && (!account.register_enabled || registered);
}

/** The account that a call is offered by at first. */
export function defaultOutboundAccount(offered: readonly SipAccount[], now: number): SipAccount | undefined {
  const isDefault = (account: SipAccount) => account.is_default_outbound;
  const ready = offered.filter((account) => canPlaceCalls(account, now));
  return ready.find(isDefault) ?? ready[0] ?? offered.find(isDefault) ?? offered[0];
}

/** Takes nothing but the state of the registrations, and leaves an account whose settings have changed meanwhile. */
export function withRegistrations(held: SpaceTelephony, read: SpaceTelephony): SpaceTelephony {
  return {
    ...held,
    sip_accounts: held.sip_accounts?.map((account) => {
      const latest = read.sip_accounts?.find(({ id }) => id === account.id);
      if (!latest || latest.updated_at !== account.updated_at || isCheckedBefore(latest, account)) return account;
      return {
        ...account,
        registration_status: latest.registration_status,
        registration_error: latest.registration_error,
        registration_checked_at: latest.registration_checked_at,
        registered_at: latest.registered_at,
        last_registration_attempt_at: latest.last_registration_attempt_at,
        last_registration_expires_at: latest.last_registration_expires_at,
      };
    }),
  };
}

/** In anything but the registrations. */
export function isChanged(held: SpaceTelephony, read: SpaceTelephony): boolean {
  return settingsText(held) !== settingsText(read);
}

function settingsText({ sip_accounts: accounts = [], ...others }: SpaceTelephony): string {
  return JSON.stringify([others, accounts.map(({ id, updated_at }) => [id, updated_at])]);
}

function isCheckedBefore(one: SipAccount, other: SipAccount): boolean {
  return Date.parse(one.registration_checked_at ?? "") < Date.parse(other.registration_checked_at ?? "");
}
