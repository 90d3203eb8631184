/*
 * Gathers the seller's details for billing invoices into one object. Each value is read from a
 * build setting when the module loads, so later readers share the same values. Only the name is
 * passed with a second argument.
 */
import { buildSetting } from "../../../core/config/buildSettings.ts";

/** Who is paid, and where. */
export const invoiceSellerDetails = {
  name: buildSetting("BILLING_INVOICE_SELLER_NAME", "ООО «Велмо»"),
  inn: buildSetting("BILLING_INVOICE_SELLER_INN"),
  kpp: buildSetting("BILLING_INVOICE_SELLER_KPP"),
  address: buildSetting("BILLING_INVOICE_SELLER_ADDRESS"),
  bankName: buildSetting("BILLING_INVOICE_BANK_NAME"),
  bankBik: buildSetting("BILLING_INVOICE_BANK_BIK"),
  bankCorrespondentAccount: buildSetting("BILLING_INVOICE_BANK_CORRESPONDENT_ACCOUNT"),
  settlementAccount: buildSetting("BILLING_INVOICE_SETTLEMENT_ACCOUNT"),
  director: buildSetting("BILLING_INVOICE_DIRECTOR"),
  directorEmail: buildSetting("BILLING_INVOICE_DIRECTOR_EMAIL"),
  accountant: buildSetting("BILLING_INVOICE_ACCOUNTANT"),
  accountantEmail: buildSetting("BILLING_INVOICE_ACCOUNTANT_EMAIL"),
};

/**
 * Derived from the object, so a field added there shows up here too.
 */
export type InvoiceSellerDetails = typeof invoiceSellerDetails;
