import { dialogOf } from "../../frame/layout/lazyDialog.tsx";
import type { Feature } from "../../runtime/runtime.ts";
import type { CardPaymentSession } from "./checkout/pollInvoicePayment.ts";

declare module "../../frame/navigation/navigationState.ts" {
  interface Dialogs {
    "card-payment": CardPaymentSession;
  }
}

export const billingFeature: Feature = {
  spaceParts: async () => ({ tabs: [(await import("./page/BillingTab.tsx")).billingTab] }),
  dialogs: [dialogOf("card-payment", async () => (await import("./checkout/CardCheckout.tsx")).CardCheckout)],
};
