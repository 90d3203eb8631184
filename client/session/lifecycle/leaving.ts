import { askToConfirm } from "../../look/overlays/questions.tsx";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { loginSignal } from "../login.ts";

export interface LeavingHandlers {
  /** The sign-out of every button: it asks before words are deleted that nobody has received. */
  leaveAccount(): Promise<void>;
}

declare module "../../runtime/runtime.ts" {
  interface Handlers {
    leaving: LeavingHandlers;
  }
  interface Feature {
    /** What a sign-out would delete although the user has not sent it, as "2 черновика". */
    unsent?(app: AppRuntime): Promise<readonly string[]>;
  }
}

export function createLeavingHandlers(app: AppRuntime): LeavingHandlers {
  return {
    async leaveAccount() {
      const counting = Promise.all(app.features.map((feature) => feature.unsent?.(app) ?? []));
      // The code that counts may not load.
      const unsent = await counting.catch((error: unknown) => console.warn("[session] unsent words uncounted", error));
      const agreed =
        unsent?.flat().length === 0 ||
        (await askToConfirm({
          title: unsent
            ? `Не отправлено: ${new Intl.ListFormat("ru").format(unsent.flat())}. Выйти и удалить?`
            : "Не удалось проверить, всё ли отправлено. Выйти и удалить неотправленное?",
          confirmLabel: "Выйти и удалить",
          danger: true,
          signal: loginSignal(app),
        }));
      if (agreed) await app.do.session.signOut();
    },
  };
}
