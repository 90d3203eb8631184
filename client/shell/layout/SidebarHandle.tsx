import type { KeyboardEvent, PointerEvent } from "react";
import { useApp, useSlice } from "../../runtime/context.ts";
import { layout, resizeSidebar, SIDEBAR_WIDTH } from "../../frame/layout/layoutState.ts";

const KEY_STEPS: Record<string, number> = { ArrowLeft: -16, ArrowRight: 16 };

/** Stands right after the sidebar, from whose left edge it measures. */
export function SidebarHandle({ isCovered }: { isCovered: boolean }) {
  const app = useApp();
  const width = useSlice(layout, (state) => state.sidebarWidth);

  function drag({ currentTarget: handle, pointerId, clientX }: PointerEvent) {
    const sidebar = handle.previousElementSibling;
    if (sidebar && handle.hasPointerCapture(pointerId)) {
      resizeSidebar(app, clientX - sidebar.getBoundingClientRect().left);
    }
  }

  function step({ key }: KeyboardEvent) {
    resizeSidebar(app, width + (KEY_STEPS[key] ?? 0));
  }

  return (
    <div
      className="sidebarHandle"
      inert={isCovered}
      role="separator"
      tabIndex={0}
      aria-label="Изменить ширину списка чатов"
      aria-orientation="vertical"
      aria-valuemin={SIDEBAR_WIDTH.min}
      aria-valuemax={SIDEBAR_WIDTH.max}
      aria-valuenow={width}
      onPointerDown={(event) => event.currentTarget.setPointerCapture(event.pointerId)}
      onPointerMove={drag}
      onKeyDown={step}
    />
  );
}
