import type { ComponentProps } from "react";
import { ScreenAnnotations } from "./screen/ScreenAnnotations.ts";
import { WhiteboardSheet } from "./sheet/WhiteboardSheet.ts";

interface DrawingSessionsProps {
  screen: ComponentProps<typeof ScreenAnnotations>;
  /** Null where there can be no sheet. */
  sheet: ComponentProps<typeof WhiteboardSheet> | null;
}

/** Keeps all that is drawn in a call, and shows none of it. */
export function DrawingSessions({ screen, sheet }: DrawingSessionsProps) {
  return (
    <>
      <ScreenAnnotations {...screen} />
      {sheet && <WhiteboardSheet {...sheet} />}
    </>
  );
}
