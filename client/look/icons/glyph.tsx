import type { ComponentProps, ReactElement } from "react";
import { classNames } from "../classNames.ts";

export interface GlyphProps extends Omit<ComponentProps<"svg">, "children"> {
  /** 22 px unless the surroundings say otherwise; "small" is 18, "tiny" 14, a number is pixels. */
  size?: "small" | "tiny" | number;
  /** Accessible name and tooltip. Without one, the glyph is decoration. */
  label?: string;
}

export type Glyph = (props: GlyphProps) => ReactElement;

/** Path data on the 24 grid. */
interface Drawing {
  line?: string;
  solid?: string;
  lineWidth?: number;
  /** Degrees, clockwise around the centre. */
  turn?: number;
}

/** The paths are made once, so a redraw compares nothing but the frame. */
/* @__NO_SIDE_EFFECTS__ */
export function glyph({ line, solid, lineWidth, turn }: Drawing): Glyph {
  const transform = turn ? `rotate(${turn} 12 12)` : undefined;
  const lines = line && <path d={line} transform={transform} />;
  const solids = solid && <path d={solid} transform={transform} fill="currentColor" stroke="none" />;

  return function IconFrame({ size, label, className, strokeWidth = lineWidth, style, ...frame }) {
    const named = Boolean(label || frame["aria-label"]);
    const pixels = typeof size === "number" ? size : undefined;
    return (
      <svg
        viewBox="0 0 24 24"
        className={classNames("icon", typeof size === "string" && `icon-${size}`, className)}
        style={{ width: pixels, height: pixels, strokeWidth, ...style }}
        role={named ? "img" : undefined}
        aria-hidden={named ? undefined : true}
        aria-label={label}
        {...frame}
      >
        {label && <title>{label}</title>}
        {lines}
        {solids}
      </svg>
    );
  };
}
