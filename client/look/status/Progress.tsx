import { classNames } from "../classNames.ts";

/** Without `percent` the bar travels: something goes on, nobody knows how long. */
export function Progress({ label, percent }: { label: string; percent?: number }) {
  const open = percent === undefined;
  return (
    <span
      className={classNames("progress", open && "progress-open")}
      role="progressbar"
      aria-label={label}
      aria-valuenow={percent}
    >
      <i style={open ? undefined : { width: `${percent}%` }} />
    </span>
  );
}
