/*
 * Turns the current status into at most one button. While idle it offers a request only if the
 * screen is available, and otherwise shows nothing. A hosting computer gets the stop button
 * although its state is idle, because `link.stop()` works on both sides.
 */
import { Button } from "../../look/controls/Button.tsx";
import { CursorGlyph } from "../../look/icons/glyphs.ts";
import type { RemoteControl } from "./RemoteControlEnds.tsx";

interface RemoteControlButtonProps {
  control: RemoteControl;
  onRequest: () => void;
}

/** Asks, takes the request back or stops. */
export function RemoteControlButton({ control, onRequest }: RemoteControlButtonProps) {
  const { state, hosting, available, link } = control;
  if (state === "idle" && !hosting) {
    return (
      available && (
        <Button icon={CursorGlyph} onClick={onRequest}>
          Запросить управление
        </Button>
      )
    );
  }
  return (
    <Button variant={state === "pending" ? undefined : "dangerSolid"} size="small" onClick={() => link.stop()}>
      {state === "pending" ? "Отменить запрос" : "Остановить управление"}
    </Button>
  );
}
