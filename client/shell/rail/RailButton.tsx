import type { ComponentProps, ReactNode } from "react";
import { classNames } from "../../look/classNames.ts";
import { Badge } from "../../look/status/Badge.tsx";
import { unreadBadgeLabel } from "../notifications/unreadBadgeLabel.ts";

interface RailButtonProps extends ComponentProps<"button"> {
  /** A row of the expanded rail, in place of an icon with a caption under it. */
  wide?: boolean;
  label: string;
  caption?: string;
  picture: ReactNode;
  count?: number;
  /** A count that asks for no attention. */
  quietCount?: boolean;
}

export function RailButton({
  wide,
  label,
  caption = label,
  picture,
  count = 0,
  quietCount,
  className,
  ...button
}: RailButtonProps) {
  return (
    <button type="button" className={classNames(wide ? "railRow" : "railItem", className)} title={label} {...button}>
      {picture}
      <span className="railCaption">{wide ? label : caption}</span>
      {count > 0 && (
        <Badge size="small" variant={quietCount ? "muted" : undefined}>
          {unreadBadgeLabel(count)}
        </Badge>
      )}
    </button>
  );
}
