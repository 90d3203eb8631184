import type { CSSProperties } from "react";
import "./Slider.css";

interface SliderProps {
  label: string;
  value: number;
  min: number;
  max: number;
  step: number;
  disabled?: boolean;
  onChange: (value: number) => void;
}

export function Slider({ label, onChange, ...range }: SliderProps) {
  const filled = (range.value - range.min) / (range.max - range.min);
  return (
    <label className="rangeRow">
      {label}
      <input
        type="range"
        style={{ "--filled": `${filled * 100}%` } as CSSProperties}
        onChange={(event) => onChange(event.target.valueAsNumber)}
        {...range}
      />
    </label>
  );
}
