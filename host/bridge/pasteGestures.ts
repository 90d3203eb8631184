import { COMPOSER_INPUT_CLASS, PLAIN_PASTE_ATTRIBUTE } from "../../shared/desktop/bridge.ts";

const GESTURE_LIFETIME_MS = 1500;

export interface Gesture {
  isRecent(): boolean;
  /** True at most once for each gesture. */
  use(): boolean;
}

export interface PasteGestures {
  paste: Gesture;
  plainPaste: Gesture;
}

/** The page may reach the clipboard only just after the user asked for it. Events made by a script don't count. */
export function watchPasteGestures(page: Pick<Window, "addEventListener">): PasteGestures {
  const paste = createGesture();
  const plainPaste = createGesture();
  const watch = <Type extends "paste" | "keydown" | "click">(
    type: Type,
    gesture: typeof paste,
    counts: (event: WindowEventMap[Type]) => boolean,
  ) =>
    page.addEventListener(
      type,
      (event) => {
        if (event.isTrusted && counts(event)) gesture.note();
      },
      true,
    );

  watch("paste", paste, () => true);
  watch("keydown", plainPaste, (event) => isPlainPasteShortcut(event) && isInside(event, `.${COMPOSER_INPUT_CLASS}`));
  watch("click", plainPaste, (event) => isInside(event, `[${PLAIN_PASTE_ATTRIBUTE}]`));
  return { paste, plainPaste };
}

function createGesture() {
  let deadline = 0;
  const isRecent = () => Date.now() <= deadline;
  return {
    isRecent,
    note() {
      deadline = Date.now() + GESTURE_LIFETIME_MS;
    },
    use() {
      const recent = isRecent();
      deadline = 0;
      return recent;
    },
  };
}

function isPlainPasteShortcut(event: KeyboardEvent): boolean {
  // In the Russian layout the same key reports "м".
  const isV = event.code === "KeyV" || event.key.toLowerCase() === "v";
  return isV && event.shiftKey && (event.ctrlKey || event.metaKey) && !event.altKey && !event.isComposing;
}

function isInside({ target }: Event, selector: string): boolean {
  return Boolean((target as Partial<Element> | null)?.closest?.(selector));
}
