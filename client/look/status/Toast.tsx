import type { ComponentProps, ReactNode } from "react";
import { classNames } from "../classNames.ts";
import type { Glyph } from "../icons/glyph.tsx";

interface ToastProps extends ComponentProps<"div"> {
  icon?: Glyph;
  /** A small `IconButton` at the end. */
  action?: ReactNode;
}

/** Confirms an action. Its owner places it, has `speak` say it, and takes it away. */
export function Toast({ icon: Icon, action, className, children, ...box }: ToastProps) {
  return (
    <div className={classNames("toast", className)} {...box}>
      {Icon && <Icon size="small" />}
      <span>{children}</span>
      {action}
    </div>
  );
}
