import { classNames } from "../classNames.ts";
import "../laterParts.css";

/** Without `percent` the bar travels: something goes on, nobody knows how long. */
export function Progress({ label, percent, className }: { label: string; percent?: number; className?: string }) {
  const open = percent === undefined;
  return (
    <span
      className={classNames("progress", open && "progress-open", className)}
      role="progressbar"
      aria-label={label}
      aria-valuenow={percent}
    >
      <i style={open ? undefined : { width: `${percent}%` }} />
    </span>
  );
}
