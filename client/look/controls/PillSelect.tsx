import type { ComponentProps } from "react";
import { classNames } from "../classNames.ts";
import { ChevronDownGlyph } from "../icons/glyphs.ts";
import "./PillSelect.css";

/** A small setting with its name inside. The children are the options. */
export function PillSelect({ label, className, ...select }: { label: string } & ComponentProps<"select">) {
  return (
    <label className={classNames("pillSelect", className)}>
      <span>{label}</span>
      <select aria-label={label} {...select} />
      <ChevronDownGlyph />
    </label>
  );
}
