import { type ReactNode, useEffect, useRef, useState } from "react";
import { Button } from "../../../../look/controls/Button.tsx";
import { ChevronDownGlyph, ChevronUpGlyph, PeopleGlyph } from "../../../../look/icons/glyphs.ts";
import { useDraggablePosition } from "../../../../look/overlays/useDraggablePosition.ts";
import { keepIfSame } from "../../../../records/sameRecord.ts";
import { useCallPanel } from "../model/CallPanelModel.ts";
import { useSteady } from "../model/useSteady.ts";
import { OverflowTile } from "../tiles/CallParticipantTile.tsx";
import type { Strip } from "./layoutRules.ts";
import { ScreenShareStage } from "./ScreenShareStage.tsx";
import { SheetStage } from "./SheetStage.tsx";
import { SheetTile } from "./SheetTile.tsx";
import { StageTile } from "./StageTile.tsx";
import { TILE, tileIdentityAt } from "./useTilesInUse.ts";

const SCROLLING_KEY = /^(Arrow|Page|Home$|End$)/;
const SMALLEST_VISIBLE_SHARE = 0.05;

export function ShareLayout({ strip }: { strip: Strip }) {
  const { stage, flags, drawing, fullscreen } = useCallPanel();
  const isAlone = !flags.conference && fullscreen.target?.kind === "screen-share";
  const tiles = isAlone ? null : <ShareStrip {...strip} />;
  return (
    <div className="callShareLayout" data-strip={stage.stripPlacement}>
      {drawing.sheetShown ? <SheetStage /> : <ScreenShareStage />}
      {stage.stripPlacement === "floating" ? <ShareDock>{tiles}</ShareDock> : tiles}
    </div>
  );
}

/** Holds everybody, and tells the stage whose tiles are scrolled into view: only their cameras are received. */
function ShareStrip({ tiles, overflow }: Strip) {
  const { stage, drawing } = useCallPanel();
  const { setInStripView, startBrowsing } = stage;
  const ref = useRef<HTMLDivElement>(null);
  const identities = useSteady(tiles.map(({ identity }) => identity));

  useEffect(() => {
    const root = ref.current;
    if (!root) return;
    const inView = new Set<string | undefined>();
    const observer = new IntersectionObserver(
      (entries) => {
        for (const { target, intersectionRatio } of entries)
          inView[intersectionRatio > SMALLEST_VISIBLE_SHARE ? "add" : "delete"](tileIdentityAt(target));
        const seen = identities.filter((identity) => inView.has(identity));
        setInStripView((held) => keepIfSame<readonly string[]>(held, seen));
      },
      { root, threshold: [0, SMALLEST_VISIBLE_SHARE, 1] },
    );
    for (const tile of root.querySelectorAll(TILE)) observer.observe(tile);
    return () => observer.disconnect();
  }, [identities, setInStripView]);
  useEffect(() => () => setInStripView([]), [setInStripView]);

  /** A strip that shows everybody has nowhere to be browsed to. */
  function browse() {
    const strip = ref.current;
    if (strip && (strip.scrollWidth > strip.clientWidth || strip.scrollHeight > strip.clientHeight)) startBrowsing();
  }

  return (
    <div
      ref={ref}
      className="tileStrip scrolls"
      onWheel={browse}
      onTouchMove={browse}
      onKeyDown={({ key }) => SCROLLING_KEY.test(key) && browse()}
      onPointerDown={({ target, currentTarget }) => target === currentTarget && browse()}
    >
      {drawing.sheetId && <SheetTile />}
      {tiles.map((tile) => (
        <StageTile key={tile.identity} tile={tile} compact />
      ))}
      <OverflowTile count={overflow} />
    </div>
  );
}

function ShareDock({ children }: { children: ReactNode }) {
  const { headcount } = useCallPanel();
  const { ref, style, grip } = useDraggablePosition();
  const [collapsed, setCollapsed] = useState(false);
  return (
    <div ref={ref} className="shareDock" style={style}>
      <div className="shareDockHandle">
        <button
          type="button"
          className="shareDockGrip"
          aria-label="Переместить карточки участников"
          title="Переместить · клавиши со стрелками"
          {...grip}
        >
          Участники · {headcount}
        </button>
        <Button
          variant="quiet"
          size="small"
          icon={collapsed ? PeopleGlyph : undefined}
          aria-label={collapsed ? "Показать карточки участников" : "Скрыть карточки участников"}
          aria-expanded={!collapsed}
          onClick={() => setCollapsed(!collapsed)}
        >
          {collapsed && headcount}
          {collapsed ? <ChevronUpGlyph /> : <ChevronDownGlyph />}
        </Button>
      </div>
      {!collapsed && children}
    </div>
  );
}
