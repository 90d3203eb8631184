/*
 * Serves the telephony settings of a space and the lists of accounts, trunks, bindings and
 * extensions beside them. Reading is one plain route; the changes share a wrapper that finds the
 * space, demands a manager, applies the change to the stored telephony and answers with a fresh
 * snapshot. The helpers below turn a request body into a record and throw a refusal when it will
 * not do. They run before anything is stored, so a refused request leaves the telephony as it was.
 */
import { randomUUID } from "node:crypto";
import type { SpaceSnapshot } from "../../../../client/records/space.ts";
import type { SipAccount, TelephonySettings } from "../../../../client/records/telephony.ts";
import { userById } from "../../accounts/users.ts";
import { Refusal } from "../../http/replies.ts";
import type { RequestBody } from "../../http/requestBody.ts";
import type { SignedRequest } from "../../http/router.ts";
import type { Messenger } from "../../messenger.ts";
import type { StoredSpace } from "../../organisation.ts";
import { timeText } from "../../timeText.ts";
import { snapshotRecord } from "../spaces/spaceRecords.ts";
import { callerSpace, requireSpaceManager } from "../spaces/spaceRules.ts";
import { tryNewNumber } from "./playedSubscribers.ts";
import { type StoredTelephony, telephonyOf, telephonyRecord } from "./storedTelephony.ts";

const TELEPHONY = "/v1/spaces/:id/telephony";
/**
 * Settings that are plain text; settingsOf reads each of them by the same name from the body.
 */
const SETTINGS = [
  "provider",
  "sip_domain",
  "edge_mode",
  "sip_registrar_host",
  "sip_proxy_host",
  "sip_transport",
  "sip_realm",
  "velmo_extension_prefix",
  "velmo_extension_mode",
] as const;
/** With another one of these, an account registers anew. */
const LOGIN = ["effective_sip_uri", "sip_username", "register_enabled", "register_expires_seconds", "active"] as const;
/**
 * The last part of the path, and the list in StoredTelephony that it deletes from.
 */
const LISTS = [
  ["sip-trunks", "trunks"],
  ["bindings", "bindings"],
  ["extensions", "extensions"],
] as const;

/** How the numbers of a space ring its people. Only its managers change that. */
export function telephony(messenger: Messenger): void {
  const { organisation } = messenger;

  // The manager check comes before the change, and the record is built after it, so the answer
  // already shows the new state. A refusal thrown inside the change skips the answer.
  function managerRoute(
    pattern: string,
    change: (held: StoredTelephony, request: SignedRequest, space: StoredSpace) => void,
  ): void {
    messenger.route(pattern, (request): SpaceSnapshot => {
      const space = callerSpace(organisation, request);
      requireSpaceManager(space, request.user.id);
      change(telephonyOf(messenger, space), request, space);
      const snapshot = snapshotRecord(organisation, space, request.user);
      return { ...snapshot, telephony: telephonyRecord(messenger, space, request.user) };
    });
  }

  // No manager is needed here: telephonyRecord leaves out what is not the reader's.
  messenger.route(`GET ${TELEPHONY}`, (request) => ({
    telephony: telephonyRecord(messenger, callerSpace(organisation, request), request.user),
  }));

  managerRoute(`PATCH ${TELEPHONY}`, (held, { body }) => {
    held.settings = { ...held.settings, ...settingsOf(body) };
    // Every account registers anew under the new settings. For about four seconds those with
    // registration enabled cannot place calls.
    for (const account of held.accounts) account.registeringSince = Date.now();
  });

  managerRoute(`POST ${TELEPHONY}/sip-accounts`, (held, { body }, space) => {
    const record = { id: randomUUID(), ...accountOf(held, space, body) };
    // The new record is not in the list yet, which does no harm: only the flags of the others are
    // cleared.
    setDefault(held, record);
    held.accounts.push({
      record,
      hasPassword: Boolean(body.text("sip_password")),
      registeringSince: Date.now(),
    });
  });

  managerRoute(`PATCH ${TELEPHONY}/sip-accounts/:account`, (held, { body, param }, space) => {
    const account = held.accounts.find(({ record }) => record.id === param("account"));
    if (!account) throw new Refusal(404, "sip_account_not_found", "Этот SIP-аккаунт уже удалён.");
    const before = account.record;
    // A new object replaces the record, so "before" still holds the old values for the comparison
    // below. The id is carried over because bindings and extensions point to it.
    account.record = { id: before.id, ...accountOf(held, space, body) };
    // The effective URI can contain the domain of the space, so saving an account after that
    // domain has changed may count as a new login though the account's own fields are the same.
    const isNewLogin = body.text("sip_password") || LOGIN.some((name) => before[name] !== account.record[name]);
    if (isNewLogin) account.registeringSince = Date.now();
    // An empty password field means "unchanged": once there is a password, an edit does not take
    // it away.
    account.hasPassword ||= Boolean(body.text("sip_password"));
    setDefault(held, account.record);
  });

  managerRoute(`DELETE ${TELEPHONY}/sip-accounts/:account`, (held, { param }) => {
    // An id that is not there removes nothing and still gets the usual answer, so deleting twice
    // is no error.
    held.accounts = held.accounts.filter(({ record }) => record.id !== param("account"));
  });

  managerRoute(`POST ${TELEPHONY}/sip-trunks`, (held, { body }) => {
    const [title, sip_domain] = [required(body, "title"), required(body, "sip_domain")];
    const inbound_identifier = body.text("inbound_identifier").trim();
    held.trunks.push({ id: randomUUID(), title, sip_domain, inbound_identifier, active: body.flag("active") });
  });

  managerRoute(`POST ${TELEPHONY}/bindings`, (held, { body }, space) => {
    const did_or_extension = required(body, "did_or_extension");
    const route = inboundRoute(held, space, body);
    // Must come before the push, or the new entry would collide with itself.
    requireFree(held.bindings, route, (other) => other.did_or_extension === did_or_extension);
    held.bindings.push({ ...route, did_or_extension, display_label: body.text("display_label").trim() });
    // The person the number now leads to gets a trial call after a pause, provided they are
    // connected and not in a call.
    tryNewNumber(messenger, space, userById(organisation, route.user_id));
  });

  managerRoute(`POST ${TELEPHONY}/extensions`, (held, { body }, space) => {
    const extension = required(body, "extension");
    const route = inboundRoute(held, space, body);
    requireFree(held.extensions, route, (other) => other.extension === extension);
    held.extensions.push({ ...route, extension });
    tryNewNumber(messenger, space, userById(organisation, route.user_id));
  });

  for (const [path, list] of LISTS) {
    managerRoute(`DELETE ${TELEPHONY}/${path}/:entry`, (held, { param }) => {
      // The three lists hold different types; the annotation names the one field this needs from
      // them.
      const rest = held[list].filter(({ id }: { id: string }) => id !== param("entry"));
      Object.assign(held, { [list]: rest });
    });
  }
}

function settingsOf(body: RequestBody): TelephonySettings {
  // A missing port becomes null. Number.isInteger converts nothing, so null and a text such as
  // "80" are both refused, while 0 passes.
  const port = body.fields.sip_proxy_port ?? null;
  if (!Number.isInteger(port) || Number(port) < 0 || Number(port) > 65_535) {
    throw new Refusal(
      400,
      "invalid_proxy_port",
      "Порт прокси — это число от 1 до 65535. Исправьте его или очистите поле.",
    );
  }
  const enabled = body.flag("enabled");
  // Called only for the refusal. Telephony that is being switched off may leave both fields blank.
  if (enabled) for (const name of ["provider", "sip_domain"]) required(body, name);
  const texts = Object.fromEntries(SETTINGS.map((name) => [name, body.text(name).trim()]));
  return { enabled, sip_proxy_port: Number(port), ...texts };
}

/** The whole of an account: what the request leaves out is empty from now on. */
function accountOf({ settings }: StoredTelephony, space: StoredSpace, body: RequestBody): Omit<SipAccount, "id"> {
  // Both limits are themselves allowed. The registration status takes a remainder by half of this
  // term, which a term of zero would make meaningless.
  const seconds = body.number("register_expires_seconds");
  if (seconds < 60 || seconds > 86_400) {
    throw new Refusal(400, "invalid_expiry", "Срок регистрации — от 60 до 86400 секунд.");
  }
  const sip_username = required(body, "sip_username");
  const sip_uri_override = body.text("sip_uri_override");
  // "300" is completed with the domain of the space, while a name that already has an "@" is taken
  // whole. An override, if given, replaces the resulting URI altogether.
  const address = sip_username.includes("@") ? sip_username : `${sip_username}@${settings?.sip_domain ?? ""}`;
  return {
    label: required(body, "label"),
    user_id: memberOf(space, body),
    sip_username,
    sip_uri_override,
    effective_sip_uri: sip_uri_override || `sip:${address}`,
    from_uri_override: body.text("from_uri_override"),
    outbound_caller_id: body.text("outbound_caller_id"),
    is_default_outbound: body.flag("is_default_outbound"),
    register_enabled: body.flag("register_enabled"),
    register_expires_seconds: seconds,
    active: body.flag("active"),
    updated_at: timeText(Date.now()),
  };
}

function setDefault({ accounts }: StoredTelephony, chosen: SipAccount): void {
  if (!chosen.is_default_outbound) return;
  // Compared by identity, so the chosen record must be the stored object itself or one about to be
  // stored. At most one default remains; saving an account that is not the default leaves the
  // others alone.
  for (const { record } of accounts) if (record !== chosen) record.is_default_outbound = false;
}

function inboundRoute({ accounts, trunks }: StoredTelephony, space: StoredSpace, body: RequestBody) {
  // If the request names both an account and a trunk that exist, the account wins, and the entry
  // carries only one of the two ids.
  const account = accounts.find(({ record }) => record.id === body.text("sip_account_id"))?.record;
  const trunk = trunks.find(({ id }) => id === body.text("sip_trunk_id"));
  if (!account && !trunk) throw new Refusal(404, "source_not_found", "Источник звонка уже удалён. Выберите другой.");
  const source = account ? { sip_account_id: account.id } : { sip_trunk_id: trunk?.id };
  return { id: randomUUID(), ...source, user_id: memberOf(space, body), active: body.flag("active") };
}

type Source = Pick<ReturnType<typeof inboundRoute>, "sip_account_id" | "sip_trunk_id">;

/**
 * A number is taken only within its source: extension 14 may exist once at each trunk. Inactive
 * entries count too, so switching one off does not free its number.
 */
function requireFree<Route extends Source>(
  held: Route[],
  route: Source,
  isSameNumber: (other: Route) => boolean,
): void {
  const sourceOf = ({ sip_account_id, sip_trunk_id }: Source) => sip_account_id ?? sip_trunk_id;
  if (!held.some((other) => sourceOf(other) === sourceOf(route) && isSameNumber(other))) return;
  throw new Refusal(409, "number_taken", "Этот номер у этого источника уже занят. Сначала удалите прежнюю запись.");
}

function memberOf(space: StoredSpace, body: RequestBody): string {
  const id = body.text("user_id");
  // Numbers may lead only to people who have a role in this space.
  if (!space.roles.has(id)) throw new Refusal(404, "member_not_found", "Этот человек уже не участник пространства.");
  return id;
}

function required(body: RequestBody, name: string): string {
  const text = body.text(name).trim();
  // Text made of spaces alone counts as missing, because it is trimmed first.
  if (!text) throw new Refusal(400, "invalid_request", "Заполните все обязательные поля.");
  return text;
}
