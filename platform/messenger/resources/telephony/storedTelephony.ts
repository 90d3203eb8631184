import type {
  SipAccount,
  SipTrunk,
  SpaceTelephony,
  TelephonyBinding,
  TelephonyExtension,
  TelephonySettings,
} from "../../../../client/records/telephony.ts";
import type { Messenger } from "../../messenger.ts";
import type { StoredSpace, User } from "../../organisation.ts";
import { timeText } from "../../timeText.ts";
import { isSpaceManager } from "../spaces/spaceRules.ts";
import { sampleTelephony } from "./sampleTelephony.ts";

export interface StoredTelephony {
  /** Absent until they are first saved. */
  settings?: TelephonySettings;
  accounts: StoredAccount[];
  trunks: SipTrunk[];
  bindings: TelephonyBinding[];
  extensions: TelephonyExtension[];
}

export interface StoredAccount {
  record: SipAccount;
  /** No exchange is reached from here, so the password itself is not kept. */
  hasPassword: boolean;
  /** When its latest registration began. */
  registeringSince: number;
}

/** How long the exchange takes to answer. */
const REGISTRATION_MS = 4000;

export function telephonyOf(messenger: Messenger, { id }: Pick<StoredSpace, "id">): StoredTelephony {
  const bySpace = messenger.keep("telephony", sampleTelephony);
  const held = bySpace.get(id) ?? { accounts: [], trunks: [], bindings: [], extensions: [] };
  bySpace.set(id, held);
  return held;
}

/** Whoever does not run the space learns only of what is theirs. */
export function telephonyRecord(messenger: Messenger, space: StoredSpace, reader: User): SpaceTelephony {
  const { settings, accounts, trunks, bindings, extensions } = telephonyOf(messenger, space);
  const isManager = isSpaceManager(space, reader.id);
  const isTheirs = (one: { user_id?: string }) => isManager || one.user_id === reader.id;
  return {
    settings,
    sip_accounts: accounts
      .filter(({ record }) => isTheirs(record))
      .map((account) => ({ ...account.record, ...registrationOf(account, settings) })),
    sip_trunks: isManager ? trunks : [],
    bindings: bindings.filter(isTheirs),
    velmo_extensions: extensions.filter(isTheirs),
  };
}

export function canPlaceCalls(account: StoredAccount, settings: TelephonySettings | undefined): boolean {
  const { active, register_enabled } = account.record;
  return (
    Boolean(active) && (!register_enabled || registrationOf(account, settings).registration_status === "registered")
  );
}

/** The exchange is played: it takes every login that has a password. */
function registrationOf(
  { record, hasPassword, registeringSince }: StoredAccount,
  settings: TelephonySettings | undefined,
): Partial<SipAccount> {
  const now = Date.now();
  const checked = { registration_checked_at: timeText(now) };
  if (!settings?.enabled || !record.active || !record.register_enabled) {
    return { ...checked, registration_status: "disabled" };
  }
  const tried = { ...checked, last_registration_attempt_at: timeText(registeringSince) };
  const registeredAt = registeringSince + REGISTRATION_MS;
  if (now < registeredAt) return { ...tried, registration_status: "registering" };
  if (!hasPassword) return { ...tried, registration_status: "failed", registration_error: "403 Forbidden" };
  // It is renewed when half of its time is over.
  const term = (record.register_expires_seconds ?? 0) * 1000;
  const renewedAt = now - ((now - registeredAt) % (term / 2));
  return {
    ...checked,
    registration_status: "registered",
    registered_at: timeText(registeredAt),
    last_registration_attempt_at: timeText(renewedAt),
    last_registration_expires_at: timeText(renewedAt + term),
  };
}
