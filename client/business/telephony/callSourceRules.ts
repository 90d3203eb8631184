import type { SipAccount, SpaceTelephony } from "../../records/telephony.ts";

/** "account:" or "trunk:" with an id: where calls come from, as one value of a select. */
export type CallSourceKey = string;

export interface CallSource {
  readonly sip_account_id?: string;
  readonly sip_trunk_id?: string;
}

export interface CallSourceOption {
  readonly key: CallSourceKey;
  readonly label: string;
}

const { compare } = new Intl.Collator("ru");

export function sipAccountLabel(account: SipAccount): string {
  const label = account.label?.trim();
  const uri = account.effective_sip_uri?.trim() || account.sip_uri_override?.trim();
  const login = account.sip_username?.trim() || account.auth_username?.trim();
  return [label, uri].filter(Boolean).join(" · ") || login || "SIP-регистрация";
}

export function callSourceKey({ sip_account_id, sip_trunk_id }: CallSource): CallSourceKey {
  if (sip_trunk_id) return `trunk:${sip_trunk_id}`;
  return sip_account_id ? `account:${sip_account_id}` : "";
}

export function callSourceOf(key: CallSourceKey): CallSource {
  const [, kind, id] = /^(account|trunk):(.+)$/.exec(key) ?? [];
  if (!id) return {};
  return kind === "trunk" ? { sip_trunk_id: id } : { sip_account_id: id };
}

/** Those that calls can come from now: accounts, then trunks, each by name. */
export function callSourceOptions(telephony: SpaceTelephony | undefined): CallSourceOption[] {
  const accounts = (telephony?.sip_accounts ?? [])
    .filter(({ active }) => active)
    .map((account) => ({ key: callSourceKey({ sip_account_id: account.id }), label: sipAccountLabel(account) }))
    .toSorted((one, other) => compare(one.label, other.label));
  const trunks = (telephony?.sip_trunks ?? [])
    .filter(({ active }) => active)
    .map(({ id, title }) => ({ key: callSourceKey({ sip_trunk_id: id }), label: title }))
    .toSorted((one, other) => compare(one.label, other.label));
  return [
    ...accounts.map(({ key, label }) => ({ key, label: `Регистрация · ${label}` })),
    ...trunks.map(({ key, label }) => ({ key, label: `Транк · ${label}` })),
  ];
}

/** All that a number can be tied to: accounts by name, then the trunks in their own order. */
export function inboundSourceOptions({ sip_accounts = [], sip_trunks = [] }: SpaceTelephony): CallSourceOption[] {
  return [
    ...byLabel(sip_accounts).map((account) => ({
      key: callSourceKey({ sip_account_id: account.id }),
      label: `Регистрация · ${accountWithLogin(account)}`,
    })),
    ...sip_trunks.map(({ id, title }) => ({ key: callSourceKey({ sip_trunk_id: id }), label: `Транк · ${title}` })),
  ];
}

/** The source of a number's calls, as its row names it. */
export function inboundSourceLabel(
  { sip_account_id, sip_trunk_id }: CallSource,
  { sip_accounts = [], sip_trunks = [] }: SpaceTelephony,
): string {
  const account = sip_accounts.find(({ id }) => id === sip_account_id);
  const trunk = sip_trunks.find(({ id }) => id === sip_trunk_id);
  return account?.effective_sip_uri || trunk?.title || (account && sipAccountLabel(account)) || "Источник не найден";
}

export function accountWithLogin({ label, sip_username }: SipAccount): string {
  return [label, sip_username].filter(Boolean).join(" · ");
}

export function byLabel(accounts: readonly SipAccount[]): SipAccount[] {
  return accounts.toSorted((one, other) => compare(one.label ?? "", other.label ?? ""));
}

export function sipBridgeSourceLabel({ sip_account_id, sip_trunk_id }: CallSource, telephony: SpaceTelephony): string {
  if (sip_trunk_id) {
    const trunk = telephony.sip_trunks?.find(({ id }) => id === sip_trunk_id);
    return trunk ? `Транк · ${trunk.title}` : "SIP-транк удалён";
  }
  if (!sip_account_id) return "Источник не выбран";
  const account = telephony.sip_accounts?.find(({ id }) => id === sip_account_id);
  return account ? `Регистрация · ${sipAccountLabel(account)}` : "SIP-регистрация удалена";
}
