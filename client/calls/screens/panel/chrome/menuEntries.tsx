import type { Glyph } from "../../../../look/icons/glyph.tsx";

export type MenuEntry = ReturnType<typeof menuEntries>;

/** The entries of one menu, which closes as one is chosen. What cannot be run is left out. */
export function menuEntries(onDone: () => void) {
  return (Icon: Glyph, label: string, run: (() => unknown) | undefined, disabled = false) =>
    run && (
      <button
        type="button"
        className="menuItem"
        disabled={disabled}
        onClick={() => {
          onDone();
          run();
        }}
      >
        <Icon />
        <span>{label}</span>
      </button>
    );
}
