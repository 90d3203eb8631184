/** Its message is shown to the user as it stands. */
export class SsoError extends Error {
  override readonly name = "SsoError";
  /** Milliseconds until another try makes sense; 0 when none does. */
  readonly retryAfter: number;

  constructor(message: string, retryAfter = 0) {
    super(message);
    this.retryAfter = retryAfter;
  }
}

/** The server no longer accepts the account's own session. */
export class SsoSessionUnavailableError extends SsoError {}

export function ssoErrorMessage(error: unknown): string {
  return error instanceof SsoError ? error.message : "Корпоративный вход временно недоступен. Попробуйте ещё раз.";
}

export function rejectInvalidSsoReply(): never {
  throw new SsoError("Сервер вернул некорректный ответ входа. Начните заново.");
}
