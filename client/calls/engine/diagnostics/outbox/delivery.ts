// The way from a batch to the server. It needs no media library.
import {
  type DiagnosticsSender,
  diagnosticsOutbox,
  diagnosticsSender,
  flushDiagnostics,
  registerDiagnosticsEngine,
} from "../../../../core/calls/diagnosticsBinding.ts";
import { createDiagnosticsOutbox } from "./diagnosticsOutbox.ts";
import { createIndexedDbOutboxStore } from "./outboxStore.ts";
import { sendCallDiagnostics } from "./sendCallDiagnostics.ts";

let isStarted = false;

function startDiagnosticsDelivery(): void {
  if (isStarted) return;
  isStarted = true;
  registerDiagnosticsEngine({
    createOutbox: (account) => createDiagnosticsOutbox(createIndexedDbOutboxStore(), account),
    createSender: sendCallDiagnostics,
  });
}

/** Sends what an earlier run or sign-in has left. */
export function deliverLeftovers(): void {
  startDiagnosticsDelivery();
  void flushDiagnostics();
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
