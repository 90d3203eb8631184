import { classNames } from "../classNames.ts";
import { chooseByKey, tabStopOf, type OptionGroupProps } from "./options.ts";

/** One value out of a few. */
export function Segments<V extends string | number>({
  label,
  options,
  value,
  onChange,
  className,
}: OptionGroupProps<V>) {
  const tabStop = tabStopOf(options, value);
  return (
    <div className={classNames("segments", className)} role="radiogroup" aria-label={label} onKeyDown={chooseByKey}>
      {options.map((option) => (
        <button
          key={option.value}
          type="button"
          className="segment"
          role="radio"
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
