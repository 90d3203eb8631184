import { useRef, useState, type KeyboardEvent, type MouseEvent } from "react";
import { useFormRequest } from "../../core/requests/useFormRequest.ts";
import { useApp } from "../../runtime/context.ts";
import { useOldTyped } from "./oldTyped.ts";

/**
 * A title that is edited where it stands. `rename` tells whether it has worked. A refused title stays in its field, and
 * so does one whose author has lost the right to it.
 */
export function useTitleEditing(
  form: string,
  stored: string,
  rename: (title: string, shown: string) => Promise<boolean>,
) {
  const { status } = useApp().do;
  const kept = useOldTyped(form, { title: stored });
  const { typed, rival } = kept;
  const { saving, error, run } = useFormRequest("Не удалось сохранить название", kept);
  const [isOpened, setOpened] = useState(false);
  const toggleRef = useRef<HTMLButtonElement>(null);
  const { title: draft = stored } = typed;
  const isTouched = typed.title !== undefined || rival !== undefined;

  function close() {
    kept.forget();
    setOpened(false);
  }

  function stop() {
    // Of a save whose answer was lost, or that is given up.
    status.setErrorText("");
    close();
    toggleRef.current?.focus();
  }

  function save() {
    if (saving || !draft.trim()) return;
    if (draft === stored) return stop();
    const { activeElement } = document;
    void run(async () => {
      if (!(await rename(draft, stored))) return;
      close();
      // Whoever is writing elsewhere by now goes on there.
      if ([activeElement, document.body].includes(document.activeElement)) toggleRef.current?.focus();
    });
  }

  return {
    editing: isOpened || isTouched,
    rival,
    error,
    start: () => setOpened(true),
    /** For the button that opens the field and then closes it: a double click does the first, and leaves the caret. */
    toggleBy: (press: () => void) => ({
      ref: toggleRef,
      onMouseDown: (event: MouseEvent) => event.detail > 1 && event.preventDefault(),
      onClick: (event: MouseEvent) => event.detail < 2 && press(),
    }),
    stop,
    save,
    field: {
      autoComplete: "off",
      autoFocus: true,
      readOnly: saving,
      value: draft,
      onChange({ target }: { target: HTMLInputElement }) {
        // Stays open when the text is the stored one again.
        setOpened(true);
        kept.type({ title: target.value });
      },
      onKeyDown(event: KeyboardEvent) {
        const { key, nativeEvent } = event;
        if (nativeEvent.isComposing || (key !== "Enter" && key !== "Escape")) return;
        // The focus may move to the toggle while the key is still down.
        event.preventDefault();
        if (key === "Enter") save();
        // A stray Escape must not take typed text away.
        else if (!isTouched) stop();
      },
    },
  };
}
