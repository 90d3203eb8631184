import { downloadBlob } from "../../../content/downloads/downloads.ts";
import type { BillingInvoice } from "../../../records/billing.ts";
import { invoiceDocument } from "./invoiceDocument.ts";
import { invoiceSellerDetails } from "./sellerDetails.ts";

export function downloadInvoiceHtml(invoice: BillingInvoice, spaceTitle: string): void {
  const html = invoiceDocument(invoice, spaceTitle, invoiceSellerDetails);
  downloadBlob(new Blob([html], { type: "text/html;charset=utf-8" }), `${invoice.number}.html`);
}
