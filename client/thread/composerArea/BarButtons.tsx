import { useState } from "react";
import { IconButton } from "../../look/controls/IconButton.tsx";
import { useApp, useSlice } from "../../runtime/context.ts";
import type { ComposerButton, ComposerFacts } from "./composerFacts.ts";
import { composerView } from "./composerView.ts";

export function BarButtons({ buttons, facts }: { buttons: readonly ComposerButton[]; facts: ComposerFacts }) {
  return buttons.map(
    (button) => button.isOffered(facts) && <BarButton key={button.id} button={button} facts={facts} />,
  );
}

function BarButton({ button, facts }: { button: ComposerButton; facts: ComposerFacts }) {
  const app = useApp();
  const [anchor, setAnchor] = useState<Element | null>(null);
  const isOpen = useSlice(composerView, (view) => view.openPanel === button.id);
  const toggle = () => app.slice(composerView).set({ openPanel: isOpen ? "" : button.id });
  const hasPanel = "Panel" in button;
  return (
    <>
      <IconButton
        ref={setAnchor}
        icon={button.icon}
        label={button.label(facts)}
        aria-expanded={hasPanel ? isOpen : undefined}
        disabled={!facts.enabled || button.isDisabled?.(app, facts)}
        onClick={hasPanel ? toggle : () => button.run(app, facts)}
      />
      {hasPanel && isOpen && anchor && <button.Panel anchor={anchor} facts={facts} onClose={toggle} />}
    </>
  );
}
