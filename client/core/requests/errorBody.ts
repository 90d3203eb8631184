import { asRecord, asText, isFiniteNumber } from "../../../shared/untrusted.ts";

export interface ApiErrorBody {
  code?: string;
  message?: string;
  /** Some answers word the failure here instead of in `message`. */
  error?: string;
  retry_after_seconds?: number;
  available_channels?: string[];
}

/** A refusal holds whatever a server or a proxy put there: a field of the wrong type counts as missing. */
export async function readErrorBody(response: Response): Promise<ApiErrorBody> {
  const body = asRecord(await response.json().catch(() => undefined));
  const { retry_after_seconds: seconds, available_channels: channels } = body;
  return {
    code: asText(body.code),
    message: asText(body.message),
    error: asText(body.error),
    retry_after_seconds: isFiniteNumber(seconds) ? seconds : undefined,
    available_channels: Array.isArray(channels) ? channels.filter((name) => typeof name === "string") : undefined,
  };
}
