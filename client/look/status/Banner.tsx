import type { ComponentProps, ReactNode } from "react";
import { classNames } from "../classNames.ts";
import type { Glyph } from "../icons/glyph.tsx";
import { AlertGlyph, InfoCircleGlyph } from "../icons/glyphs.ts";

interface BannerProps extends ComponentProps<"div"> {
  variant?: "warning" | "danger";
  icon?: Glyph;
  /** A `TextButton` or a small `IconButton` at the end. */
  action?: ReactNode;
}

/** Explains a state for as long as it lasts. */
export function Banner({ variant, icon, action, className, children, ...box }: BannerProps) {
  const Icon = icon ?? (variant ? AlertGlyph : InfoCircleGlyph);
  return (
    <div
      className={classNames("banner", variant && `banner-${variant}`, className)}
      role={variant === "danger" ? "alert" : "status"}
      {...box}
    >
      <Icon size="small" />
      <span>{children}</span>
      {action}
    </div>
  );
}
