// Ties the media engine's diagnostics to the signed-in account. Whatever is made here belongs to the account of that
// moment and falls silent when it changes, so that nobody's batches are ever sent in another's name.
import type { CallConfig } from "../../records/call.ts";
import { getApiBaseUrl } from "../requests/apiBaseUrl.ts";
import { authRuntime, onAuthRuntimeChange } from "../requests/authRuntime.ts";
import { getCallConfig } from "./callConfig.ts";

/** Passed through unread. */
export type DiagnosticsBatch = object;

export type DiagnosticsSender = (batch: DiagnosticsBatch) => Promise<void>;
export type DiagnosticsPolicyReader = () => Promise<CallConfig["reliability"]>;

export interface DiagnosticsAccount {
  owner: string;
  current(): Promise<boolean>;
  capabilities: DiagnosticsPolicyReader;
  send: DiagnosticsSender;
}

export interface DiagnosticsOutbox {
  enqueue(batch: DiagnosticsBatch, owner: string): Promise<void>;
  flush(): Promise<void>;
  clear(): unknown;
}

export interface DiagnosticsEngine {
  createOutbox(account: () => Promise<DiagnosticsAccount | undefined>): DiagnosticsOutbox;
  /** A durable sender reports every failure, so that the outbox keeps the batch. */
  createSender(options: { durable: boolean }): DiagnosticsSender;
}

let engine: DiagnosticsEngine | null = null;
let outbox: DiagnosticsOutbox | undefined;

/** Until the media engine registers, batches go nowhere. Once for the life of the page. */
export function registerDiagnosticsEngine(registered: DiagnosticsEngine): void {
  engine = registered;
  onAuthRuntimeChange(() => void (authRuntime()?.getAccountIdentity?.() ? flushDiagnostics() : outbox?.clear()));
  // The engine may load long after the sign-in.
  if (authRuntime()?.getAccountIdentity?.()) void flushDiagnostics();
}

export async function diagnosticsAccount(): Promise<DiagnosticsAccount | undefined> {
  const { base, identity, currentToken } = captureAccount();
  if (!engine || !identity || !currentToken()) return undefined;
  return {
    owner: JSON.stringify([base, identity]),
    current: async () => Boolean(currentToken()),
    capabilities: diagnosticsPolicyReader(),
    send: engine.createSender({ durable: true }),
  };
}

export function diagnosticsOutbox(): DiagnosticsOutbox | undefined {
  if (outbox || !engine) return outbox;
  outbox = engine.createOutbox(diagnosticsAccount);
  globalThis.window?.addEventListener("online", () => void flushDiagnostics());
  globalThis.document?.addEventListener("visibilitychange", () => void (document.hidden || flushDiagnostics()));
  return outbox;
}

/** Also to be called after a sign-in or a restore: the auth handlers are installed before there is an account. */
export async function flushDiagnostics(): Promise<void> {
  await diagnosticsOutbox()?.flush();
}

export function diagnosticsSender(): DiagnosticsSender {
  const binding = diagnosticsAccount();
  const sendDirectly = engine?.createSender({ durable: false });
  return async (batch) => {
    const account = await binding;
    if (!account) await sendDirectly?.(batch);
    else if (await account.current()) await diagnosticsOutbox()?.enqueue(batch, account.owner);
  };
}

export function diagnosticsPolicyReader(): DiagnosticsPolicyReader {
  const { currentToken } = captureAccount();
  return async () => {
    const token = currentToken();
    if (!token) return undefined;
    const { config } = await getCallConfig(token);
    return currentToken() ? config?.reliability : undefined;
  };
}

/** `currentToken` gives the live token for as long as the account of this moment is the signed-in one. */
export function captureAccount() {
  const runtime = authRuntime();
  const base = getApiBaseUrl();
  const identity = runtime?.getAccountIdentity?.();
  const firstToken = runtime?.getAccessToken();

  function currentToken(): string | null {
    if (!runtime || authRuntime() !== runtime || getApiBaseUrl() !== base) return null;
    const token = runtime.getAccessToken();
    const sameAccount = identity ? runtime.getAccountIdentity?.() === identity : token === firstToken;
    return sameAccount ? token : null;
  }

  return { base, identity, currentToken };
}
