import { useEffect, useRef, useState } from "react";

interface Opened<Target> {
  readonly target: Target | undefined;
  /** Another one with every opening. */
  readonly turn: number;
}

/** The editor that stands above a list, for a new entry or for one of the list. */
export interface Editor<Target> {
  readonly opened: Opened<Target> | undefined;
  /** For the button that creates, which may be hidden meanwhile. */
  readonly createButton: React.RefObject<HTMLButtonElement | null>;
  open(target?: Target): void;
  /** Only the one that is `opened` here: its save may end after another has taken its place. */
  close(): void;
}

/** Closed with the focus in it, it hands that back to the button that was pressed, or else to the one that creates. */
export function useEditor<Target>(): Editor<Target> {
  const [opened, setOpened] = useState<Opened<Target>>();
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
      setOpened({ target, turn: (opened?.turn ?? 0) + 1 });
    },
    close: () => setOpened((shown) => (shown === opened ? undefined : shown)),
  };
}

/** The `ref` of an editor that may open away from the button that was pressed. */
export function bringIntoView(form: HTMLElement | null): void {
  form?.scrollIntoView({ behavior: "smooth", block: "nearest" });
}
