// The way from a batch to the server. It needs no media library.
import {
  type DiagnosticsSender,
  diagnosticsOutbox,
  diagnosticsSender,
  registerDiagnosticsEngine,
} from "../../../../core/calls/diagnosticsBinding.ts";
import { createDiagnosticsOutbox } from "./diagnosticsOutbox.ts";
import { createIndexedDbOutboxStore } from "./outboxStore.ts";
import { sendCallDiagnostics } from "./sendCallDiagnostics.ts";

let isStarted = false;

/** Also sends what an earlier run has left. */
export function startDiagnosticsDelivery(): void {
  if (isStarted) return;
  isStarted = true;
  registerDiagnosticsEngine({
    createOutbox: (account) => createDiagnosticsOutbox(createIndexedDbOutboxStore(), account),
    createSender: sendCallDiagnostics,
  });
}

/** Bound to the account of this moment. Resolves once a batch is in the outbox. */
export function callDiagnosticsSender(): DiagnosticsSender {
  startDiagnosticsDelivery();
  return diagnosticsSender();
}

export async function forgetDiagnostics(): Promise<void> {
  startDiagnosticsDelivery();
  await diagnosticsOutbox()?.clear();
}
