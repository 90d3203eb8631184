import { useEffect } from "react";
import { isOnPremiseMode } from "../../core/config/runtimeConfig.ts";
import { describeFailure } from "../../core/requests/networkErrors.ts";
import type { PaymentMethod, SpaceBilling } from "../../records/billing.ts";
import { useOnReconnect } from "../../frame/realtime/useOnReconnect.ts";
import { useApp, useSlice } from "../../runtime/context.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { buyContactCenterOption } from "./purchases.ts";
import { reloadSpaceBilling, spaceBilling } from "./spaceBilling.ts";

export interface SpaceBillingView {
  /** Null until it is loaded, and for good on an organisation's own server. */
  readonly account: SpaceBilling | null;
  /** Why the latest purchase could not be made. Empty when all is well. */
  readonly error: string;
  /** Why the account could not be loaded. */
  readonly readError: string;
  /** True as well while nobody knows better. */
  readonly hasContactCenter: boolean;
  /** Saves the invoice, or opens the card payment. A failure is in `error`. */
  buyContactCenterOption(method: PaymentMethod): void;
  reload(): void;
}

/** For a section that only managers see. The account is read whenever the section comes on screen. */
export function useSpaceBilling(spaceId: string): SpaceBillingView {
  const app = useApp();
  const held = useSlice(spaceBilling, (state) => state);
  const { account, error, readError } = held.spaceId === spaceId ? held : spaceBilling.initial();

  useEffect(() => {
    void enterBilling(app, spaceId);
    app.slice(spaceBilling).set({ isShown: true });
    return () => app.slice(spaceBilling).set({ isShown: false });
  }, [app, spaceId]);

  useOnReconnect(() => void enterBilling(app, spaceId));

  return {
    account,
    error,
    readError,
    hasContactCenter: !account || account.period.contact_center_enabled === true,
    buyContactCenterOption: (method) => void buyContactCenterOption(app, spaceId, method),
    reload: () => void enterBilling(app, spaceId),
  };
}

async function enterBilling(app: AppRuntime, spaceId: string): Promise<void> {
  if (isOnPremiseMode()) return;
  const billing = app.slice(spaceBilling);
  billing.set(
    billing.get().spaceId === spaceId ? { error: "", readError: "" } : { ...spaceBilling.initial(), spaceId },
  );
  await reloadSpaceBilling(app, spaceId).catch((error: unknown) => {
    if (billing.get().spaceId === spaceId)
      billing.set({ readError: describeFailure(error, "Не удалось загрузить биллинг") });
  });
}
