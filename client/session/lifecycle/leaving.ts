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
      const unsent = (await Promise.all(app.features.map((feature) => feature.unsent?.(app) ?? []))).flat();
      const agreed =
        unsent.length === 0 ||
        (await askToConfirm({
          title: `Не отправлено: ${new Intl.ListFormat("ru").format(unsent)}. Выйти и удалить?`,
          confirmLabel: "Выйти и удалить",
          danger: true,
          signal: loginSignal(app),
        }));
      if (agreed) await app.do.session.signOut();
    },
  };
}
