import type { ComponentType } from "react";
import { useApp } from "../../runtime/context.ts";
import { FailureBoundary } from "./FailureBoundary.tsx";
import { lazyCode, type LazyView } from "./lazyView.tsx";

/** A menu or a sheet whose code loads when it first opens. If that fails, it closes again and says so. */
export function lazyMenu<Props extends { onClose(): void }>(
  load: () => Promise<ComponentType<Props>>,
  failure = "Не удалось открыть меню",
): LazyView<Props> {
  const { View, preload } = lazyCode(load);
  function Guarded(props: Props) {
    const app = useApp();

    function giveUp() {
      props.onClose();
      app.do.status.setErrorText(`${failure}. Проверьте соединение и попробуйте снова.`);
    }

    return (
      <FailureBoundary failure={() => null} onFailure={giveUp}>
        <View {...props} />
      </FailureBoundary>
    );
  }
  return Object.assign(Guarded, { preload });
}
