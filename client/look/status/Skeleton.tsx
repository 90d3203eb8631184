import type { CSSProperties } from "react";
import { classNames } from "../classNames.ts";

interface SkeletonProps extends Pick<CSSProperties, "width" | "height"> {
  round?: boolean;
  className?: string;
}

/** Holds the place of what is loading. */
export function Skeleton({ round, width, height, className }: SkeletonProps) {
  return (
    <span
      className={classNames("skeleton", round && "skeleton-person", className)}
      style={{ width, height }}
      aria-hidden
    />
  );
}
