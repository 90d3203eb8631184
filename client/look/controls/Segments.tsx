import { classNames } from "../classNames.ts";
import { chooseByKey, tabStopOf, type OptionGroupProps } from "./options.ts";

interface SegmentsProps<V> extends OptionGroupProps<V> {
  /** Says that no choice counts just now. Unlike disabled options, it keeps the look and the focus. */
  busy?: boolean;
}

/** One value out of a few. */
export function Segments<V extends string | number>({
  label,
  options,
  value,
  onChange,
  className,
  busy,
}: SegmentsProps<V>) {
  const tabStop = tabStopOf(options, value);
  return (
    <div
      className={classNames("segments", className)}
      role="radiogroup"
      aria-label={label}
      aria-disabled={busy || undefined}
      onKeyDown={chooseByKey}
    >
      {options.map((option) => (
        <button
          key={option.value}
          type="button"
          className="segment"
          role="radio"
          aria-label={option.name}
          aria-checked={option.value === value}
          tabIndex={option === tabStop ? 0 : -1}
          disabled={option.disabled}
          onClick={() => onChange(option.value)}
        >
          {option.label}
        </button>
      ))}
    </div>
  );
}
