import type { AppRuntime } from "./runtime.ts";

type Asynchronous<H> = { [K in keyof H]: H[K] extends (...args: never[]) => Promise<unknown> ? H[K] : never };

/** Its message is for the user. The shell shows it when the caller has not caught it. */
export class MissingCodeError extends Error {
  constructor(cause: unknown) {
    super("Не удалось выполнить действие. Проверьте соединение и попробуйте снова.", { cause });
  }
}

/**
 * Handlers whose code loads when one of them is first called. A failed load is tried again by the next call. Until
 * the code is there, each call begins a wait with `beginWait`, which ends then.
 */
export function later<H extends Asynchronous<H>>(
  load: () => Promise<(app: AppRuntime) => H>,
  beginWait?: () => () => void,
): (app: AppRuntime) => H {
  return (app) => {
    let made: Promise<H> | null = null;
    let isLoaded = false;
    const handlers = () => {
      const endWait = isLoaded ? undefined : beginWait?.();
      made ??= load().then(
        (make) => {
          isLoaded = true;
          return make(app);
        },
        (error: unknown) => {
          made = null;
          throw new MissingCodeError(error);
        },
      );
      return endWait ? made.finally(endWait) : made;
    };
    return new Proxy({} as H, {
      get:
        (_, name) =>
        async (...args: unknown[]) =>
          ((await handlers())[name as keyof H] as (...args: unknown[]) => Promise<unknown>)(...args),
    });
  };
}
