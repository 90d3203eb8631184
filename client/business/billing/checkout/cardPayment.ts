import { defineSlice } from "../../../runtime/slice.ts";

export interface CardPaymentSession {
  readonly spaceId: string;
  readonly invoiceId: string;
  readonly url: string;
  readonly number: string;
  readonly total: number;
}

/** The payment whose window is open. */
export const cardPayment = defineSlice("cardPayment", "account", () => ({
  session: null as CardPaymentSession | null,
}));
