import type { Session } from "../accounts/sessions.ts";
import type { Messenger } from "../messenger.ts";
import type { Provider, WorkAccount } from "./directory.ts";

/** One visit to an identity provider on behalf of one client. */
export interface Transaction {
  id: string;
  provider: Provider;
  purpose: "login" | "link" | "reauthenticate";
  status: "pending" | "completed" | "consumed" | "cancelled";
  expiresAt: number;
  challenge: string;
  device: { deviceId: string; platform: string };
  returnsToDesktop: boolean;
  /** The secret in the address of the provider's page. */
  ticket: string;
  /** The session that asked, unless it is a sign-in. */
  session?: Session;
  completion?: { reference: string; account: WorkAccount };
}

/** Under `/v1`, so that whatever forwards the API forwards these pages too. */
export const PROVIDER_PATH = "/v1/identity-provider";

export function transactionsById(messenger: Messenger): Map<string, Transaction> {
  return messenger.keep("signOnTransactions", () => new Map<string, Transaction>());
}

export function statusOf({ status, expiresAt }: Transaction): Transaction["status"] | "expired" {
  return (status === "pending" || status === "completed") && Date.now() >= expiresAt ? "expired" : status;
}
