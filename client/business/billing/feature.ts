import { lazyDialog } from "../../frame/layout/lazyDialog.tsx";
import type { Feature } from "../../runtime/runtime.ts";
import { cardPayment } from "./checkout/cardPayment.ts";

export const billingFeature: Feature = {
  spaceParts: async () => ({ tabs: [(await import("./page/BillingTab.tsx")).billingTab] }),
  dialogs: [
    lazyDialog({
      slice: cardPayment,
      isOpen: ({ session }) => session !== null,
      load: async () => (await import("./checkout/CardCheckout.tsx")).CardCheckout,
      close: (app) => app.slice(cardPayment).set({ session: null }),
    }),
  ],
};
