import type { ComponentType } from "react";
import { useApp, useSlice } from "../../runtime/context.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import type { SliceKey } from "../../runtime/slice.ts";
import { navigation, type DialogType, type OpenDialog } from "../navigation/navigationState.ts";
import { lazyMenu } from "./lazyMenu.tsx";
import { OpeningDialog } from "./OpeningDialog.tsx";

interface LazyDialog<State extends object> {
  slice: SliceKey<State>;
  isOpen(state: State): boolean;
  load(): Promise<ComponentType<{ onClose(): void }>>;
  close(app: AppRuntime): void;
  /** It stands beside the page, which stays in use. */
  isBeside?: boolean;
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
  return lazyDialog({
    slice: navigation,
    isOpen: ({ dialog }) => dialog?.type === type,
    async load() {
      const View = await load();
      return function OpenDialogView({ onClose }) {
        const dialog = useSlice(navigation, (place) => place.dialog) as OpenDialog<T>;
        return <View dialog={dialog} onClose={onClose} />;
      };
    },
    close: (app) => app.do.navigation.showDialog(null),
  });
}

/** For `Feature.dialogs`. Its code loads when it first opens; if it fails, it closes again and the chats stay. */
export function lazyDialog<State extends object>(dialog: LazyDialog<State>): ComponentType {
  const { slice, isOpen, load, close, isBeside } = dialog;
  const Dialog = lazyMenu(load, "Не удалось открыть окно", isBeside ? undefined : OpeningDialog);
  return function LazyDialogSlot() {
    const app = useApp();
    return useSlice(slice, isOpen) && <Dialog onClose={() => close(app)} />;
  };
}
