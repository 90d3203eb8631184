import { lazyView } from "../../../../frame/layout/lazyView.tsx";
import { useSessionValue } from "../../../drawing/useSessionValue.ts";
import { useCallPanel } from "../model/CallPanelModel.ts";
import { useSteadyHandler } from "../model/useSteady.ts";

const DrawingSheetTile = lazyView(
  async () => (await import("../../../drawing/drawingViews.ts")).DrawingSheetTile,
  <div className="sheetTile" />,
);

const NO_MARKS = [] as const;

/** The drawing sheet as one of the tiles. */
export function SheetTile() {
  const { drawing, sheetControls } = useCallPanel();
  const marks = useSessionValue(drawing.sheet, ({ state }) => state.marks) ?? NO_MARKS;
  const toggle = useSteadyHandler<void>(sheetControls.toggleDrawingSheetTile);
  return <DrawingSheetTile marks={marks} open={sheetControls.isOpen} onToggle={toggle} />;
}
