import { desktopBridge } from "../../../core/desktop/bridge.ts";
import { getApiBaseUrl } from "../../../core/requests/apiBaseUrl.ts";
import { isSecureAddress } from "../../handshake/handshakeAddresses.ts";
import { SsoError } from "./ssoError.ts";

/** Sign in; attach a work identity to the account; get new tokens for the same user and device. */
export type SsoPurpose = "login" | "link" | "reauthenticate";

export interface SsoEnvironment {
  base: string;
  origin: string;
  /** The installation that the host is pinned to, or empty. */
  instance: string;
  desktop: boolean;
}

/** The account that a client acts for. */
export interface SsoAccountContext {
  /** Asked at each use: the token may be renewed while the user is at the provider. */
  getAccessToken(): string;
  /** Throws once the account, screen or recovery that the client belongs to has changed. */
  assertCurrent(): void;
  userId?: string;
  deviceId?: string;
}

/** What all requests of one client share. */
export interface SsoConnection {
  environment: SsoEnvironment;
  purpose: SsoPurpose;
  context?: SsoAccountContext;
}

export const SERVER_CHANGED = "Сервер изменён. Начните вход заново.";

export async function ssoEnvironment(): Promise<SsoEnvironment> {
  const bridge = desktopBridge();
  const servers = await bridge?.getServers?.();
  if (bridge && !servers) throw new SsoError("Обновите приложение для корпоративного входа.");
  const origin = servers?.active?.origin ?? servers?.defaultOrigin ?? location.origin;
  const address = URL.parse(origin);
  if (!address || !isSecureAddress(address)) throw new SsoError("Для корпоративного входа нужен HTTPS-сервер.");
  return { base: getApiBaseUrl(), origin, instance: servers?.active?.instanceId ?? "", desktop: bridge !== null };
}

export async function assertConnectionCurrent({ environment, context }: SsoConnection): Promise<void> {
  context?.assertCurrent();
  if (JSON.stringify(await ssoEnvironment()) !== JSON.stringify(environment)) throw new SsoError(SERVER_CHANGED);
  context?.assertCurrent();
}
