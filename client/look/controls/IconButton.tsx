import type { ComponentProps } from "react";
import { classNames } from "../classNames.ts";
import type { Glyph } from "../icons/glyph.tsx";
import { Spinner } from "../status/Spinner.tsx";
import { useUnavailable } from "./useUnavailable.ts";

export interface IconButtonProps extends ComponentProps<"button"> {
  icon: Glyph;
  /** Accessible name, and the tooltip unless `title` gives another. */
  label: string;
  size?: "small";
  /** The gradient of the voice: only for the button that sends what was said. */
  variant?: "speak";
  busy?: boolean;
}

/** Children (a small badge) lie over the glyph's corner. */
export function IconButton({
  icon: Icon,
  label,
  size,
  variant,
  busy,
  disabled,
  className,
  children,
  ...button
}: IconButtonProps) {
  return (
    <button
      type="button"
      className={classNames("iconButton", size && `iconButton-${size}`, variant && `iconButton-${variant}`, className)}
      aria-label={label}
      title={label}
      aria-busy={busy || undefined}
      {...button}
      {...useUnavailable(disabled || busy, button)}
    >
      {busy ? <Spinner /> : <Icon size={size} />}
      {children}
    </button>
  );
}
