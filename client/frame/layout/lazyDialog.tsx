import type { ComponentType } from "react";
import { useApp, useSlice } from "../../runtime/context.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import type { SliceKey } from "../../runtime/slice.ts";
import { navigation, type DialogType, type OpenDialog } from "../navigation/navigationState.ts";
import { FailureBoundary } from "./FailureBoundary.tsx";
import { lazyCode } from "./lazyView.tsx";

interface LazyDialog<State extends object> {
  slice: SliceKey<State>;
  isOpen(state: State): boolean;
  load(): Promise<ComponentType>;
  close(app: AppRuntime): void;
}

export interface DialogProps<T extends DialogType> {
  dialog: OpenDialog<T>;
  onClose(): void;
}

/** For `Feature.dialogs`: what `app.do.navigation.showDialog` opens. */
export function dialogOf<T extends DialogType>(
  type: T,
  load: () => Promise<ComponentType<DialogProps<T>>>,
): ComponentType {
  const close = (app: AppRuntime) => app.do.navigation.showDialog(null);
  return lazyDialog({
    slice: navigation,
    isOpen: ({ dialog }) => dialog?.type === type,
    async load() {
      const View = await load();
      return function OpenDialogView() {
        const app = useApp();
        const dialog = useSlice(navigation, (place) => place.dialog) as OpenDialog<T>;
        return <View dialog={dialog} onClose={() => close(app)} />;
      };
    },
    close,
  });
}

/** For `Feature.dialogs`. Its code loads when it first opens; if it fails, it closes again and the chats stay. */
export function lazyDialog<State extends object>({ slice, isOpen, load, close }: LazyDialog<State>): ComponentType {
  const { View } = lazyCode(load);
  return function LazyDialogSlot() {
    const app = useApp();
    if (!useSlice(slice, isOpen)) return null;

    function giveUp() {
      if (isOpen(app.slice(slice).get())) close(app);
      app.do.status.setErrorText("Не удалось открыть окно. Проверьте соединение и попробуйте снова.");
    }

    return (
      <FailureBoundary failure={() => null} onFailure={giveUp}>
        <View />
      </FailureBoundary>
    );
  };
}
