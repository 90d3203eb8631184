/*
 * Reads the address and credentials of an outside media server from the environment: undefined if
 * all three are unset or empty, an error if only some are set or the address has another scheme.
 */
import type { MediaCredentials } from "./mediaTokens.ts";

/** A media server that someone else runs. */
export interface ExternalMedia extends MediaCredentials {
  url: string;
}

export function externalMediaFromEnvironment(): ExternalMedia | undefined {
  const { VELMO_MEDIA_URL: url, VELMO_MEDIA_KEY: key, VELMO_MEDIA_SECRET: secret } = process.env;
  if (!url && !key && !secret) return undefined;
  if (!url || !key || !secret) {
    throw new Error("VELMO_MEDIA_URL, VELMO_MEDIA_KEY and VELMO_MEDIA_SECRET go together: set all three or none.");
  }
  if (!/^wss?:\/\//.test(url)) throw new Error("VELMO_MEDIA_URL has to begin with ws:// or wss://.");
  return { url, key, secret };
}
