import { useEffect, useRef, useState } from "react";

/** The editor that stands above a list, for a new entry or for one of the list. */
export interface Editor<Target> {
  readonly opened: { readonly target: Target | undefined; readonly turn: number } | null;
  /** For the button that creates, which is hidden meanwhile and then has the focus again. */
  readonly createButton: React.RefObject<HTMLButtonElement | null>;
  open(target?: Target): void;
  /** With the turn of an editor, closes only that one: its save may end after another has taken its place. */
  close(turn?: number): void;
}

export function useEditor<Target>(): Editor<Target> {
  const [opened, setOpened] = useState<Editor<Target>["opened"]>(null);
  const turns = useRef(0);
  const createButton = useRef<HTMLButtonElement>(null);
  const wasOpen = useRef(false);

  useEffect(() => {
    if (wasOpen.current && !opened && document.activeElement === document.body) createButton.current?.focus();
    wasOpen.current = opened !== null;
  }, [opened]);

  return {
    opened,
    createButton,
    open: (target) => setOpened({ target, turn: ++turns.current }),
    close(turn = turns.current) {
      if (turn === turns.current) setOpened(null);
    },
  };
}

/** The `ref` of an editor that may open away from the button that was pressed. */
export function bringIntoView(form: HTMLElement | null): void {
  form?.scrollIntoView({ behavior: "smooth", block: "nearest" });
}
