import type { ComponentType, ReactNode } from "react";
import { useApp } from "../../runtime/context.ts";
import { MISSING_CODE_ADVICE } from "../../runtime/later.ts";
import { FailureBoundary } from "./FailureBoundary.tsx";
import { lazyCode, type LazyView } from "./lazyView.tsx";

/**
 * A menu or a dialog whose code loads when it first opens. If that fails, it closes again and says so. The placeholder of
 * one that is typed into is `OpeningDialog` or `OpeningPicker`.
 */
export function lazyMenu<Props extends { onClose(): void }>(
  load: () => Promise<ComponentType<Props>>,
  failure = "Не удалось открыть меню",
  placeholder?: (props: Props) => ReactNode,
): LazyView<Props> {
  const { View, preload } = lazyCode(load, placeholder);
  function Guarded(props: Props) {
    const app = useApp();

    function giveUp() {
      props.onClose();
      app.do.status.setErrorText(`${failure}. ${MISSING_CODE_ADVICE}`);
    }

    return (
      <FailureBoundary failure={() => null} onFailure={giveUp}>
        <View {...props} />
      </FailureBoundary>
    );
  }
  return Object.assign(Guarded, { preload });
}
