import type { ComponentProps } from "react";
import { classNames } from "../classNames.ts";
import type { Glyph } from "../icons/glyph.tsx";

export interface ChipProps extends ComponentProps<"span"> {
  variant?: "accent" | "info" | "warning" | "danger";
  icon?: Glyph;
}

export function Chip({ variant, icon: Icon, className, children, ...span }: ChipProps) {
  return (
    <span className={classNames("chip", variant && `chip-${variant}`, className)} {...span}>
      {Icon && <Icon />}
      {children}
    </span>
  );
}
