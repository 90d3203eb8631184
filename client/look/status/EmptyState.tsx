import type { ComponentProps, ReactNode } from "react";
import { classNames } from "../classNames.ts";
import type { Glyph } from "../icons/glyph.tsx";

interface EmptyStateProps extends Omit<ComponentProps<"div">, "title"> {
  icon?: Glyph;
  title: ReactNode;
  text?: ReactNode;
}

/** Children are the next step, usually one button. */
export function EmptyState({ icon: Icon, title, text, className, children, ...box }: EmptyStateProps) {
  return (
    <div className={classNames("emptyState", className)} {...box}>
      {Icon && (
        <span className="emptyMark">
          <Icon />
        </span>
      )}
      <strong>{title}</strong>
      {text && <span>{text}</span>}
      {children}
    </div>
  );
}
