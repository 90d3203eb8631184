import type { ComponentProps } from "react";
import { classNames } from "../classNames.ts";
import type { Glyph } from "../icons/glyph.tsx";
import { Spinner } from "../status/Spinner.tsx";
import { useUnavailable } from "./useUnavailable.ts";

export interface ButtonProps extends ComponentProps<"button"> {
  /** Soft without one. One primary button a screen; red only where something is lost; "speak" posts to the chat. */
  variant?: "primary" | "speak" | "quiet" | "danger" | "dangerSolid";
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
      aria-busy={busy || undefined}
      {...button}
      {...useUnavailable(disabled || busy, button)}
    >
      {busy ? <Spinner /> : Icon && <Icon />}
      {children}
    </button>
  );
}

export function TextButton({ className, disabled, ...button }: ComponentProps<"button">) {
  return (
    <button
      type="button"
      className={classNames("textButton", className)}
      {...button}
      {...useUnavailable(disabled, button)}
    />
  );
}
