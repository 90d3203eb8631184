/*
 * Draws a palette button with icon and caption; callers' props are spread last and may replace its
 * title and `aria-label`.
 */
import type { ComponentProps } from "react";
import type { Glyph } from "../../../look/icons/glyph.tsx";

export function DrawTool({ icon: Icon, label, ...button }: ComponentProps<"button"> & { icon: Glyph; label: string }) {
  return (
    <button type="button" className="drawTool" title={label} aria-label={label} {...button}>
      <Icon />
      <span>{label}</span>
    </button>
  );
}
