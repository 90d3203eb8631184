import { useState, type MouseEvent } from "react";

/** For a button that opens and closes a menu: its props, and the menu's own while that is open. */
export function useMenuButton() {
  const [anchor, setAnchor] = useState<Element | null>(null);
  return {
    button: {
      "aria-haspopup": "menu",
      "aria-expanded": anchor !== null,
      onClick: (event: MouseEvent) => setAnchor(anchor ? null : event.currentTarget),
    } as const,
    menu: anchor && { anchor, onClose: () => setAnchor(null) },
  };
}
