export interface ApiErrorDetails {
  retryAfterSeconds?: number;
  /** The other ways in which a sign-in code can be sent. */
  availableChannels?: string[];
}

/** A refusal by the server. A network failure or a time-out is a plain error instead. */
export class ApiRequestError extends Error {
  override readonly name = "ApiRequestError";
  readonly status: number;
  readonly code: string;
  readonly retryAfterSeconds: number | undefined;
  readonly availableChannels: string[] | undefined;

  constructor(status: number, code: string, message: string, details: ApiErrorDetails = {}) {
    super(message);
    this.status = status;
    this.code = code;
    this.retryAfterSeconds = details.retryAfterSeconds;
    this.availableChannels = details.availableChannels;
  }
}

export function hasErrorStatus(error: unknown, ...statuses: number[]): boolean {
  return error instanceof ApiRequestError && statuses.includes(error.status);
}

export function hasErrorCode(error: unknown, ...codes: string[]): boolean {
  return error instanceof ApiRequestError && codes.includes(error.code);
}

export function isAuthError(error: unknown): boolean {
  return hasErrorStatus(error, 401, 403);
}

export function isRetryableError(error: unknown): boolean {
  return !(error instanceof ApiRequestError) || hasErrorStatus(error, 408, 429) || error.status >= 500;
}

/** Sending the same again cannot help. Its message tells the user what to do instead. */
export class UnsendableError extends Error {}
