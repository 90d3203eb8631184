/*
 * Offers to clear marks in a popover that hangs on its own button. Clearing one's own marks takes
 * one press there; clearing everybody's takes two, as the first only arms the item and changes its
 * words.
 */
import { useState } from "react";
import { TrashGlyph } from "../../../look/icons/glyphs.ts";
import { Popover } from "../../../look/overlays/Popover.tsx";
import { DRAWING_AREA } from "../drawingArea.ts";
import type { DrawingSession } from "../DrawingSession.ts";
import { DrawTool } from "./DrawTool.tsx";

/** The owner may clear everybody's marks, and says so twice. */
export function ClearButton({ session, owner }: { session: DrawingSession; owner: boolean }) {
  // The pressed button, and also the sign that the popover is open.
  const [anchor, setAnchor] = useState<Element | null>(null);
  const [isArmed, setArmed] = useState(false);

  // Disarms as well, so that a reopened popover asks again before it clears everything.
  function close() {
    setAnchor(null);
    setArmed(false);
  }
  // Both choices end here: the popover closes, then the command goes to the session.
  function clear(type: "clear-own" | "clear-all") {
    close();
    session.command({ type });
  }

  return (
    <>
      <DrawTool
        icon={TrashGlyph}
        label="Очистить"
        aria-label="Очистить пометки"
        aria-haspopup="dialog"
        aria-expanded={anchor !== null}
        onClick={({ currentTarget }) => (anchor ? close() : setAnchor(currentTarget))}
      />
      {anchor && (
        <Popover anchor={anchor} label="Очистка пометок" initialFocus="button" onClose={close} {...DRAWING_AREA}>
          <button type="button" className="menuItem" onClick={() => clear("clear-own")}>
            <span>Мои пометки</span>
          </button>
          {owner && (
            <button type="button" className="menuItem" onClick={() => (isArmed ? clear("clear-all") : setArmed(true))}>
              <span>{isArmed ? "Удалить все пометки?" : "Все пометки"}</span>
            </button>
          )}
        </Popover>
      )}
    </>
  );
}
