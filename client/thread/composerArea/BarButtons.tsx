import { useState } from "react";
import { IconButton } from "../../look/controls/IconButton.tsx";
import { Badge } from "../../look/status/Badge.tsx";
import { useApp, useSlice } from "../../runtime/context.ts";
import type { ComposerButton, ComposerPanelProps } from "./composerFacts.ts";
import { composerView, openComposerPanel } from "./composerView.ts";

type BarProps = Pick<ComposerPanelProps, "facts" | "onSent">;

export function BarButtons({ buttons, ...bar }: BarProps & { buttons: readonly ComposerButton[] }) {
  return buttons.map((button) => button.isOffered(bar.facts) && <BarButton key={button.id} button={button} {...bar} />);
}

function BarButton({ button, facts, onSent }: BarProps & { button: ComposerButton }) {
  const app = useApp();
  const [anchor, setAnchor] = useState<Element | null>(null);
  const isOpen = useSlice(composerView, (view) => view.openPanel === button.id);
  const toggle = () => openComposerPanel(app, isOpen ? "" : button.id);
  const hasPanel = "Panel" in button;
  const count = button.count?.(facts) ?? 0;
  return (
    <>
      <IconButton
        ref={setAnchor}
        className={button.count && !count ? "composerSecond" : undefined}
        icon={button.icon}
        label={button.label(facts)}
        aria-expanded={hasPanel ? isOpen : undefined}
        disabled={!facts.enabled || button.isDisabled?.(app, facts)}
        onClick={hasPanel ? toggle : () => button.run(app, facts)}
      >
        {count > 0 && <Badge size="small">{count}</Badge>}
      </IconButton>
      {hasPanel && isOpen && anchor && <button.Panel anchor={anchor} facts={facts} onClose={toggle} onSent={onSent} />}
    </>
  );
}
