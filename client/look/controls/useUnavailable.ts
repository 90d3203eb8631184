import { useState, type ComponentProps } from "react";

type ButtonProps = ComponentProps<"button">;

/** A disabled button drops the focus to the top of the page. One that has the focus keeps it, and only takes no press. */
export function useUnavailable(isUnavailable: boolean | undefined, { onFocus, onBlur }: ButtonProps): ButtonProps {
  const [hasFocus, setHasFocus] = useState(false);
  return {
    disabled: isUnavailable && !hasFocus,
    // Also keeps Enter in a field from sending the form through this button.
    ...(isUnavailable && hasFocus && { "aria-disabled": true, onClick: (event) => event.preventDefault() }),
    onFocus(event) {
      setHasFocus(true);
      onFocus?.(event);
    },
    onBlur(event) {
      // Going to another window takes no focus from it.
      setHasFocus(document.activeElement === event.currentTarget);
      onBlur?.(event);
    },
  };
}
