import type { HTMLAttributes, ReactNode } from "react";
import { classNames } from "../classNames.ts";
import { useUnavailable } from "../controls/useUnavailable.ts";
import type { Glyph } from "../icons/glyph.tsx";

interface ListRowProps extends Omit<HTMLAttributes<HTMLElement>, "title" | "children"> {
  title: ReactNode;
  subtitle?: ReactNode;
  /** A glyph on a tile; `start` takes anything else, such as an avatar. */
  icon?: Glyph;
  start?: ReactNode;
  end?: ReactNode;
  disabled?: boolean;
}

/** A button when it has `onClick`, else a plain row, whose `end` may hold buttons of its own. */
export function ListRow({ title, subtitle, icon: Icon, start, end, disabled, className, ...row }: ListRowProps) {
  const availability = useUnavailable(disabled, row);
  const content = (
    <>
      {Icon ? (
        <span className="listRowIcon">
          <Icon />
        </span>
      ) : (
        start
      )}
      <span className="listRowText">
        <strong>{title}</strong>
        {subtitle && <small>{subtitle}</small>}
      </span>
      {end && <span className="listRowEnd">{end}</span>}
    </>
  );
  const classes = classNames("listRow", className);
  return row.onClick ? (
    <button type="button" className={classes} {...row} {...availability}>
      {content}
    </button>
  ) : (
    <div className={classes} {...row}>
      {content}
    </div>
  );
}
