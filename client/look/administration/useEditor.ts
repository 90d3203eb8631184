import { useEffect, useRef, useState } from "react";

/** The editor that stands above a list, for a new entry or for one of the list. */
export interface Editor<Target> {
  readonly opened: { readonly target: Target | undefined; readonly turn: number } | null;
  /** For the button that creates, which may be hidden meanwhile. */
  readonly createButton: React.RefObject<HTMLButtonElement | null>;
  open(target?: Target): void;
  /** With the turn of an editor, closes only that one: its save may end after another has taken its place. */
  close(turn?: number): void;
}

/** Closed with the focus in it, it hands that back to the button that was pressed, or else to the one that creates. */
export function useEditor<Target>(): Editor<Target> {
  const [opened, setOpened] = useState<Editor<Target>["opened"]>(null);
  const turns = useRef(0);
  const createButton = useRef<HTMLButtonElement>(null);
  const pressed = useRef<Element>(null);

  useEffect(() => {
    const button = pressed.current;
    if (opened || !button) return;
    pressed.current = null;
    if (document.activeElement !== document.body) return;
    // What was pressed has gone if it stood in a menu, or was the button that creates.
    const isThere = button instanceof HTMLButtonElement && button.isConnected;
    (isThere ? button : createButton.current)?.focus();
  }, [opened]);

  return {
    opened,
    createButton,
    open(target) {
      pressed.current = document.activeElement;
      setOpened({ target, turn: ++turns.current });
    },
    close(turn = turns.current) {
      if (turn === turns.current) setOpened(null);
    },
  };
}

/** The `ref` of an editor that may open away from the button that was pressed. */
export function bringIntoView(form: HTMLElement | null): void {
  form?.scrollIntoView({ behavior: "smooth", block: "nearest" });
}
