import type { BillingInvoice } from "../../../../client/records/billing.ts";
import { PEOPLE, sampleId } from "../../sample/facts.ts";
import { BANK_SPACE_ID } from "../../sample/groupScripts.ts";
import type { StoredBilling, StoredInvoice } from "./storedBilling.ts";

const DAY = 86_400_000;

const PAYER = JSON.stringify({
  name: "АО «Северный банк»",
  inn: "7800000000",
  kpp: "780001001",
  address: "191186, Санкт-Петербург, набережная реки Мойки, д. 20",
});

/** The bank has people for a month, is a little behind with its payment, and has a year of paid invoices. */
export function sampleBilling(now: number): Map<string, StoredBilling> {
  const end = new Date(now);
  end.setMonth(end.getMonth() + 1, 1);
  const people = Object.values(PEOPLE).filter(({ phone }) => phone).length;
  const subscription = { kind: "subscription", tariff_name: "Минимальный", billable_user_count: people } as const;
  const invoices: StoredInvoice[] = [
    invoice(now - 2 * DAY, "0518", { ...subscription, total_kopecks: 1160_00 }, "issued"),
    invoice(now - 9 * DAY, "0497", { kind: "token_topup", token_topup_millions: 10, total_kopecks: 900_00 }, "pending"),
    ...[31, 62, 92, 123, 153].map((age, index) =>
      invoice(now - age * DAY, String(431 - index * 42).padStart(4, "0"), { ...subscription, total_kopecks: 7800_00 }),
    ),
    invoice(now - 160 * DAY, "0211", { kind: "contact_center_option", total_kopecks: 4900_00 }),
  ];
  const billing: StoredBilling = {
    tariffId: "minimal",
    isTrial: false,
    endsAt: end.setHours(0, 0, 0, 0),
    seats: people,
    balance: -1160_00,
    hasContactCenter: true,
    tokensBought: 4_250_000,
    tokenShareUsed: 0.38,
    payerDetails: PAYER,
    invoices,
  };
  return new Map([[BANK_SPACE_ID, billing]]);
}

function invoice(
  createdAt: number,
  serial: string,
  content: Pick<BillingInvoice, "kind" | "total_kopecks"> & Partial<BillingInvoice>,
  status: BillingInvoice["status"] = "paid",
): StoredInvoice {
  const created = new Date(createdAt);
  return {
    record: {
      ...content,
      id: sampleId(`invoice ${serial}`),
      status,
      number: `${created.getFullYear()}-${serial}`,
      created_at: created.toISOString(),
      payment_method: content.kind === "subscription" ? "wire_transfer" : "robokassa",
      subtotal_kopecks: content.total_kopecks,
      payer_details: PAYER,
    },
  };
}
