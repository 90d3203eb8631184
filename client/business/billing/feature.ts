import { dialogOf } from "../../frame/layout/lazyDialog.tsx";
import type { Feature } from "../../runtime/runtime.ts";

declare module "../../frame/navigation/navigationState.ts" {
  interface Dialogs {
    "card-payment": {
      readonly spaceId: string;
      readonly invoiceId: string;
      readonly url: string;
      readonly number: string;
      readonly total: number;
    };
  }
}

export const billingFeature: Feature = {
  spaceParts: async () => ({ tabs: [(await import("./page/BillingTab.tsx")).billingTab] }),
  dialogs: [dialogOf("card-payment", async () => (await import("./checkout/CardCheckout.tsx")).CardCheckout)],
};
