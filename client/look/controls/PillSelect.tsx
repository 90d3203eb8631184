import type { ComponentProps } from "react";
import { classNames } from "../classNames.ts";
import { ChevronDownGlyph } from "../icons/glyphs.ts";
import "./PillSelect.css";

interface PillSelectProps extends ComponentProps<"select"> {
  label: string;
  /** The name is only spoken: the options say what they are about. */
  hideLabel?: boolean;
}

/** A small setting with its name inside. The children are the options. */
export function PillSelect({ label, hideLabel, className, ...select }: PillSelectProps) {
  return (
    <label className={classNames("pillSelect", className)}>
      {!hideLabel && <span>{label}:</span>}
      <select aria-label={label} {...select} />
      <ChevronDownGlyph />
    </label>
  );
}
