import type { CSSProperties } from "react";
import "./Slider.css";

interface SliderProps {
  label: string;
  /** The name is only spoken: the slider's surroundings say what it is. */
  hideLabel?: boolean;
  value: number;
  min: number;
  max: number;
  step: number;
  disabled?: boolean;
  onChange: (value: number) => void;
}

export function Slider({ label, hideLabel, onChange, ...range }: SliderProps) {
  const filled = (range.value - range.min) / (range.max - range.min || 1);
  return (
    <label className="rangeRow">
      {!hideLabel && label}
      <input
        type="range"
        aria-label={hideLabel ? label : undefined}
        style={{ "--filled": `${filled * 100}%` } as CSSProperties}
        onChange={(event) => onChange(event.target.valueAsNumber)}
        {...range}
      />
    </label>
  );
}
