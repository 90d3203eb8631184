import { useEffect, useState, type ComponentType } from "react";
import { useApp, useSlice } from "../../runtime/context.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import type { SliceKey } from "../../runtime/slice.ts";

interface LazyDialog<State extends object> {
  slice: SliceKey<State>;
  isOpen(state: State): boolean;
  load(): Promise<ComponentType>;
  close(app: AppRuntime): void;
}

/** For `Feature.dialogs`. Its code loads when it first opens; without a network it closes again and the chats stay. */
export function lazyDialog<State extends object>({ slice, isOpen, load, close }: LazyDialog<State>): ComponentType {
  return function LazyDialogSlot() {
    const app = useApp();
    const open = useSlice(slice, isOpen);
    const [loaded, setLoaded] = useState<{ Dialog: ComponentType } | null>(null);
    useEffect(() => {
      if (!open || loaded) return;
      load().then(
        (Dialog) => setLoaded({ Dialog }),
        () => {
          if (isOpen(app.slice(slice).get())) close(app);
          app.do.status.setErrorText("Не удалось открыть окно. Проверьте соединение и обновите страницу.");
        },
      );
    }, [app, open, loaded]);
    return open && loaded && <loaded.Dialog />;
  };
}
