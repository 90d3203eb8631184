import type { ComponentProps } from "react";
import { classNames } from "../classNames.ts";

interface BadgeProps extends ComponentProps<"span"> {
  variant?: "muted" | "mention";
  size?: "small" | "dot";
}

export function Badge({ variant, size, className, ...span }: BadgeProps) {
  return (
    <span
      className={classNames("badge", variant && `badge-${variant}`, size && `badge-${size}`, className)}
      {...span}
    />
  );
}
