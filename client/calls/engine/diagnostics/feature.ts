import type { Feature } from "../../../runtime/runtime.ts";
import { isAdmitted } from "../../../session/terms/termsState.ts";
import { hasLeftovers } from "./outbox/leftovers.ts";

const loadDelivery = () => import("./outbox/delivery.ts");

/** The outbox loads with a call, or when an earlier run has left something in it. */
export const callDiagnosticsFeature: Feature = {
  effects: [
    {
      id: "calls.leftoverDiagnostics",
      inputs: (app) => [app.account, isAdmitted(app)],
      run(app) {
        if (!isAdmitted(app) || !hasLeftovers()) return;
        loadDelivery().then(
          ({ deliverLeftovers }) => deliverLeftovers(),
          (error: unknown) => console.warn("[call] diagnostics not loaded", error),
        );
      },
    },
  ],
  forgetUser: async () => hasLeftovers() && (await loadDelivery()).forgetDiagnostics(),
};
