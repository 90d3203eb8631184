import { AvailabilityStatusIcon } from "../../core/avatars/AvailabilityStatusIcon.tsx";
import { isOnCall, type Presence } from "../../core/avatars/presenceRules.ts";
import { classNames } from "../../look/classNames.ts";
import "./StatusMark.css";

/** The glyph of a status in that status's colour. */
export function StatusMark({ status, className }: { status: Presence; className?: string }) {
  const kind = isOnCall(status) ? "on_call" : (status.kind ?? "available");
  return (
    <span className={classNames("statusMark", `statusMark-${kind}`, className)}>
      <AvailabilityStatusIcon kind={kind} />
    </span>
  );
}
