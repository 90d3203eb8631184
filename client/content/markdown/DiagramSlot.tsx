import { lineFailure } from "../../frame/layout/FailureBoundary.tsx";
import { lazyView } from "../../frame/layout/lazyView.tsx";

/** The place of a diagram, whose code is fetched when a text first holds one. */
export const DiagramSlot = lazyView(
  async () => (await import("../diagrams/MermaidBlock.tsx")).MermaidBlock,
  <div className="diagramBlock" />,
  lineFailure,
);
