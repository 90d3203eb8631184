import type { ComponentProps } from "react";
import { classNames } from "../classNames.ts";
import type { Glyph } from "../icons/glyph.tsx";
import { Spinner } from "../status/Spinner.tsx";

export interface ButtonProps extends ComponentProps<"button"> {
  /** Soft without one. One primary button a screen; red only where something is lost. */
  variant?: "primary" | "quiet" | "danger" | "dangerSolid";
  size?: "small" | "large";
  wide?: boolean;
  icon?: Glyph;
  /** Keeps its colour, shows a spinner and takes no press. */
  busy?: boolean;
}

export function Button({
  variant,
  size,
  wide,
  icon: Icon,
  busy,
  disabled,
  className,
  children,
  ...button
}: ButtonProps) {
  return (
    <button
      type="button"
      className={classNames(
        "button",
        variant && `button-${variant}`,
        size && `button-${size}`,
        wide && "button-wide",
        className,
      )}
      disabled={disabled || busy}
      aria-busy={busy || undefined}
      {...button}
    >
      {busy ? <Spinner /> : Icon && <Icon />}
      {children}
    </button>
  );
}

export function TextButton({ className, ...button }: ComponentProps<"button">) {
  return <button type="button" className={classNames("textButton", className)} {...button} />;
}
