import type { AppRuntime } from "./runtime.ts";

type Asynchronous<H> = { [K in keyof H]: H[K] extends (...args: never[]) => Promise<unknown> ? H[K] : never };

/** Either there is no connection, or the server has a new release and none of the code of this page. */
export const MISSING_CODE_ADVICE = "Проверьте соединение или обновите страницу.";

/** Its message is for the user. The shell shows it when the caller has not caught it. */
export class MissingCodeError extends Error {
  constructor(cause: unknown) {
    super(`Не удалось выполнить действие. ${MISSING_CODE_ADVICE}`, { cause });
  }
}

/** Handlers whose code loads when one of them is first called. A failed load is tried again by the next call. */
export function later<H extends Asynchronous<H>>(load: () => Promise<(app: AppRuntime) => H>): (app: AppRuntime) => H {
  return (app) => {
    let made: Promise<H> | null = null;
    const handlers = () =>
      (made ??= load().then(
        (make) => make(app),
        (error: unknown) => {
          made = null;
          throw new MissingCodeError(error);
        },
      ));
    return new Proxy({} as H, {
      get:
        (_, name) =>
        async (...args: unknown[]) =>
          ((await handlers())[name as keyof H] as (...args: unknown[]) => Promise<unknown>)(...args),
    });
  };
}
