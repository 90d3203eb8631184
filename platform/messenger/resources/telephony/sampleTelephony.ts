/*
 * Builds the telephony that the sample bank starts with: settings, three SIP accounts, a trunk, a
 * binding and two extensions, in a map keyed by space. The entries refer to each other by id, so
 * the binding names the reception account and the extensions name the trunk. A small helper fills
 * in what the accounts have in common.
 */
import type { SipAccount } from "../../../../client/records/telephony.ts";
import { PEOPLE, sampleId } from "../../sample/facts.ts";
import { BANK_SPACE_ID } from "../../sample/groupScripts.ts";
import { timeText } from "../../timeText.ts";
import type { StoredAccount, StoredTelephony } from "./storedTelephony.ts";

const HOUR = 3_600_000;
const EXCHANGE = "pbx.severbank.example";
/**
 * Spread into both extensions, while the trunk below takes its id from here, so the three cannot
 * drift apart.
 */
const HEAD_OFFICE = { sip_trunk_id: sampleId("sip trunk head office"), active: true };

/** The phones of the bank, by space. The login of one office has lost its password. */
export function sampleTelephony(): Map<string, StoredTelephony> {
  // Held in a constant because the binding needs the id of its record.
  const reception = account("Приёмная", "101", {
    user_id: PEOPLE.pavel.id,
    is_default_outbound: true,
    outbound_caller_id: "+78152550142",
  });
  return new Map([
    [
      BANK_SPACE_ID,
      {
        settings: {
          enabled: true,
          provider: "Корпоративная ВАТС",
          sip_domain: EXCHANGE,
          edge_mode: "kamailio_register_livekit_bridge",
          sip_registrar_host: EXCHANGE,
          sip_transport: "udp",
          velmo_extension_prefix: "7",
          velmo_extension_mode: "request_uri_user",
        },
        accounts: [
          reception,
          account("Эквайринг", "200", { user_id: PEOPLE.marina.id }),
          { ...account("Мурманск", "340", { user_id: PEOPLE.marina.id }), hasPassword: false },
        ],
        trunks: [
          {
            id: HEAD_OFFICE.sip_trunk_id,
            title: "Головной офис",
            sip_domain: "trunk.severbank.example",
            inbound_identifier: "trunk-main",
            active: true,
          },
        ],
        bindings: [
          {
            id: sampleId("phone binding reception"),
            sip_account_id: reception.record.id,
            did_or_extension: "+78152550142",
            display_label: "Городской номер",
            user_id: PEOPLE.pavel.id,
            active: true,
          },
        ],
        extensions: [
          { id: sampleId("phone extension 14"), ...HEAD_OFFICE, extension: "14", user_id: PEOPLE.anna.id },
          { id: sampleId("phone extension 21"), ...HEAD_OFFICE, extension: "21", user_id: PEOPLE.marina.id },
        ],
      },
    ],
  ]);
}

function account(label: string, login: string, details: Partial<SipAccount>): StoredAccount {
  // An hour is well past the four seconds a registration takes, so accounts with a password count
  // as registered from the start and the one without as failed. With a term of 3600 seconds,
  // renewed every 1800, the latest renewal at that moment lies 1796 seconds back.
  const since = Date.now() - HOUR;
  // Login "200" gives the user name "200@" plus the exchange, and the same with "sip:" in front as
  // its URI. The details are spread last, so they win over these defaults.
  return {
    hasPassword: true,
    registeringSince: since,
    record: {
      id: sampleId(`sip account ${label}`),
      label,
      sip_username: `${login}@${EXCHANGE}`,
      effective_sip_uri: `sip:${login}@${EXCHANGE}`,
      register_enabled: true,
      register_expires_seconds: 3600,
      active: true,
      updated_at: timeText(since),
      ...details,
    },
  };
}
