import { type ComponentType, type ReactNode, useEffect, useEffectEvent } from "react";
import { useApp } from "../../runtime/context.ts";
import { FailureBoundary } from "./FailureBoundary.tsx";
import { lazyCode, LettersAhead, type LazyView } from "./lazyView.tsx";

/** A menu or a sheet whose code loads when it first opens. If that fails, it closes again and says so. */
export function lazyMenu<Props extends { onClose(): void }>(
  load: () => Promise<ComponentType<Props>>,
  failure = "Не удалось открыть меню",
  placeholder?: ReactNode | ((props: Props) => ReactNode),
): LazyView<Props> {
  const { View, preload } = lazyCode(load, placeholder);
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

interface Panel {
  anchor?: Element;
  onClose(): void;
}

/** The placeholder of a panel that takes the focus. */
export const panelAhead = ({ anchor, onClose }: Panel) => <PanelAhead anchor={anchor} onClose={onClose} />;

/** Escape and a press elsewhere close it as they would the panel, which else takes the focus in the middle of a word. */
function PanelAhead({ anchor, onClose }: Panel) {
  const leave = useEffectEvent((event: UIEvent) => {
    if (event instanceof KeyboardEvent) {
      if (event.key !== "Escape") return;
      event.preventDefault();
      event.stopPropagation();
      // The second press of a double click goes nowhere else.
    } else if (event.detail > 1 || anchor?.contains(event.target as Node)) return;
    onClose();
  });
  useEffect(() => {
    const listening = new AbortController();
    const options = { capture: true, signal: listening.signal };
    for (const type of ["keydown", "mousedown"] as const) addEventListener(type, (event) => leave(event), options);
    return () => listening.abort();
  }, []);
  return <LettersAhead />;
}
