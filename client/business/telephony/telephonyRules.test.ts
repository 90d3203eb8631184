import { expect, test } from "vitest";
import type { SipAccount } from "../../records/telephony.ts";
import { accountFormOf, accountInput, canSaveAccount, settingsFormOf, settingsInput } from "./formRules.ts";
import {
  canPlaceCalls,
  defaultOutboundAccount,
  sipRegistrationStatus,
  withRegistrations,
} from "./registrationRules.ts";

const NOW = Date.parse("2026-05-14T10:00:00Z");
const ago = (seconds: number) => new Date(NOW - seconds * 1000).toISOString();

const ACCOUNT: SipAccount = {
  id: "reception",
  label: "Приёмная",
  sip_username: "101",
  user_id: "pavel",
  active: true,
  register_enabled: true,
  registration_status: "registered",
  registration_checked_at: ago(5),
  last_registration_expires_at: ago(-600),
  updated_at: ago(3600),
};

test.each<[string, Partial<SipAccount>, string, { enabled?: boolean; ready?: boolean }?]>([
  ["a fresh check", {}, "Зарегистрирован", { ready: true }],
  ["telephony that is off", {}, "Отключён", { enabled: false }],
  ["an account that is off", { active: false, register_enabled: false }, "Отключён"],
  [
    "no registration needed",
    { register_enabled: false, registration_status: "failed" },
    "Регистрация не требуется",
    { ready: true },
  ],
  ["a check of a minute ago", { registration_checked_at: ago(61) }, "Статус неизвестен"],
  ["a check from the future", { registration_checked_at: ago(-31) }, "Статус неизвестен"],
  ["an unreadable check", { registration_checked_at: "вчера" }, "Статус неизвестен"],
  ["a registration that is over", { last_registration_expires_at: ago(1) }, "Статус неизвестен"],
  ["a refusal", { registration_status: "failed" }, "Ошибка регистрации"],
])("%s", (_, change, label, { enabled, ready = false } = {}) => {
  const account = { ...ACCOUNT, ...change };
  expect(sipRegistrationStatus(account, NOW, enabled).label).toBe(label);
  expect(canPlaceCalls(account, NOW, enabled)).toBe(ready);
});

test("a refresh takes the registrations alone, and neither older checks nor those of other settings", () => {
  const held = {
    settings: { provider: "ВАТС" },
    sip_accounts: [ACCOUNT, { ...ACCOUNT, id: "saved", updated_at: ago(1) }],
  };
  const failed = { ...ACCOUNT, label: "Чужое", registration_status: "failed", registration_checked_at: ago(0) };
  const read = { settings: {}, sip_accounts: [failed, { ...failed, id: "saved" }, { ...failed, id: "new" }] };
  const merged = withRegistrations(held, read);
  expect(merged).toEqual({
    ...held,
    sip_accounts: [{ ...failed, label: ACCOUNT.label }, held.sip_accounts[1]],
  });
  expect(withRegistrations(merged, held)).toEqual(merged);
});

test("calls go out by the default account while it can, else by one that can", () => {
  const main = { ...ACCOUNT, id: "main", is_default_outbound: true };
  const down = { ...main, registration_status: "failed" };
  expect(defaultOutboundAccount([ACCOUNT, main], NOW)).toBe(main);
  expect(defaultOutboundAccount([down, ACCOUNT], NOW)).toBe(ACCOUNT);
  expect(defaultOutboundAccount([{ ...ACCOUNT, active: false }, down], NOW)).toBe(down);
});

test("forms send what was typed: no empty password, no port as 0, and nonsense for the server to refuse", () => {
  const form = { ...accountFormOf(ACCOUNT), password: "  ", callerId: " +7999 " };
  const input = accountInput(form, ACCOUNT);
  expect(input).toMatchObject({ userId: "pavel", outboundCallerId: "+7999", sipPassword: undefined });
  const created = accountInput({ ...form, password: " a b " }, { user_id: "marina", is_default_outbound: true });
  expect(created).toMatchObject({ userId: "marina", sipPassword: "a b", isDefaultOutbound: true });
  for (const [expirySeconds, valid] of Object.entries({ 59: false, 60: true, 86400: true, 86401: false, "": false })) {
    expect(canSaveAccount({ ...form, expirySeconds })).toBe(valid);
  }
  const port = (sipProxyPort: string) =>
    JSON.parse(JSON.stringify(settingsInput({ ...settingsFormOf(), sipProxyPort }))) as object;
  expect([port(" "), port("5061"), port("порт")]).toMatchObject([
    { sipProxyPort: 0 },
    { sipProxyPort: 5061 },
    { sipProxyPort: null },
  ]);
});
