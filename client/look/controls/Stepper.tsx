import type { ReactNode } from "react";
import { classNames } from "../classNames.ts";
import { MinusGlyph, PlusGlyph } from "../icons/glyphs.ts";
import { IconButton } from "./IconButton.tsx";
import "./Stepper.css";

interface StepperProps {
  label: string;
  /** What grows and shrinks, as it stands after «Увеличить» in the accessible name. */
  subject?: string;
  /** Accessible name and tooltip of the value, which is a button too. */
  resetLabel: string;
  size?: "small";
  className?: string;
  /** A step without a handler cannot be taken just now. */
  onLess?: () => void;
  onReset?: () => void;
  onMore?: () => void;
  children: ReactNode;
}

/** Less, the value, more: zoom everywhere. */
export function Stepper({
  label,
  subject,
  resetLabel,
  size,
  className,
  onLess,
  onReset,
  onMore,
  children,
}: StepperProps) {
  const step = (title: string, onClick?: () => void) => ({
    size,
    title,
    label: subject ? `${title} ${subject}` : title,
    disabled: !onClick,
    onClick,
  });
  return (
    <div className={classNames("stepper", className)} role="group" aria-label={label}>
      <IconButton icon={MinusGlyph} {...step("Уменьшить", onLess)} />
      <button
        type="button"
        className="stepperValue"
        aria-label={resetLabel}
        title={resetLabel}
        disabled={!onReset}
        onClick={onReset}
      >
        {children}
      </button>
      <IconButton icon={PlusGlyph} {...step("Увеличить", onMore)} />
    </div>
  );
}
