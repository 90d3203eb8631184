import type { ReactNode } from "react";
import { threadModes } from "../../conversations/messages/threadModeState.ts";
import { Button } from "../../look/controls/Button.tsx";
import { IconButton } from "../../look/controls/IconButton.tsx";
import { SearchGlyph } from "../../look/icons/glyphs.ts";
import { useApp, useSlice } from "../../runtime/context.ts";

/** The search toggle and the buttons after it; while messages are selected, the way out of that. */
export function HeaderModeButton({ children }: { children: ReactNode }) {
  const app = useApp();
  const selecting = useSlice(threadModes, (modes) => modes.selectedMessages.length > 0);
  const searching = useSlice(threadModes, (modes) => modes.threadSearchOpen);
  if (selecting) {
    return (
      <Button size="small" onClick={() => app.do.threadModes.clearMessageSelection()}>
        Готово
      </Button>
    );
  }
  return (
    <>
      <IconButton
        icon={SearchGlyph}
        label="Поиск по чату"
        aria-pressed={searching}
        onClick={() => app.do.threadModes.setThreadSearchOpen(!searching)}
      />
      {children}
    </>
  );
}
