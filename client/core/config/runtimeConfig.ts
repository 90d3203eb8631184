/*
 * Reads deployment settings from a global object and passes on only values of the expected form.
 * Flags must be real booleans and addresses must pass `sanitizeConfigUrl`; anything else becomes
 * undefined, so that `??` can choose the build's default.
 */
import { asRecord, trimmedText } from "../../../shared/untrusted.ts";
import { INVITE_ONLY_SIGNUP_ENABLED, PUBLIC_APP_URL } from "./buildSettings.ts";

declare global {
  /** Assigned by runtime-config.js, which a deployment may replace without a new build. */
  var __VELMO_CONFIG__: unknown;
}

export interface RuntimeConfig {
  onPremiseMode?: boolean;
  publicAppUrl?: string;
  downloadsBaseUrl?: string;
  accountDeletionUrl?: string;
  downloadsEnabled?: boolean;
  inviteOnlySignupEnabled?: boolean;
}

/**
 * Evaluated once on import, so the global must be assigned before this module loads.
 */
export const inviteOnlySignupActive = readRuntimeConfig().inviteOnlySignupEnabled ?? INVITE_ONLY_SIGNUP_ENABLED;

export function readRuntimeConfig(): RuntimeConfig {
  const config = asRecord(globalThis.__VELMO_CONFIG__);
  return {
    onPremiseMode: flag(config.onPremiseMode),
    publicAppUrl: sanitizeConfigUrl(config.publicAppUrl, false),
    downloadsBaseUrl: sanitizeConfigUrl(config.downloadsBaseUrl, true),
    accountDeletionUrl: sanitizeConfigUrl(config.accountDeletionUrl, true),
    downloadsEnabled: flag(config.downloadsEnabled),
    inviteOnlySignupEnabled: flag(config.inviteOnlySignupEnabled),
  };
}

export function isOnPremiseMode(): boolean {
  return readRuntimeConfig().onPremiseMode === true;
}

export function publicAppUrlOrDefault(): string {
  return readRuntimeConfig().publicAppUrl ?? PUBLIC_APP_URL;
}

/** A plain web address, or with `allowPath` also a path on this origin, without trailing slashes. */
export function sanitizeConfigUrl(value: unknown, allowPath: boolean): string | undefined {
  const text = trimmedText(value);
  // The second character must be a letter or digit, which keeps out "//host", an address on
  // another origin. "/files/apps/" passes and loses its last slash below.
  const accepted = (allowPath && /^\/[a-z\d][\w/.-]*$/i.test(text)) || isPlainWebAddress(text, allowPath);
  return accepted ? text.replace(/\/+$/, "") : undefined;
}

function isPlainWebAddress(text: string, allowPath: boolean): boolean {
  const url = URL.parse(text);
  if (!url || !/^https?:$/.test(url.protocol)) return false;
  // Searches the text because a bare trailing "?" or "#" leaves the parsed parts empty. An address
  // without a path parses with pathname "/".
  return !url.username && !url.password && !/[?#]/.test(text) && (allowPath || url.pathname === "/");
}

function flag(value: unknown): boolean | undefined {
  return typeof value === "boolean" ? value : undefined;
}
