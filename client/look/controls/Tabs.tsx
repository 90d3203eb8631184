import type { ReactNode } from "react";
import { classNames } from "../classNames.ts";
import { chooseByKey, tabStopOf, type Option, type OptionGroupProps } from "./options.ts";

interface TabsProps<V> extends OptionGroupProps<V, Option<V> & { count?: ReactNode }> {
  /** Equal tiles with the count above the label. */
  counted?: boolean;
}

export function Tabs<V extends string | number>({ label, options, value, onChange, counted, className }: TabsProps<V>) {
  const tabStop = tabStopOf(options, value);
  return (
    <div
      className={classNames("tabs", counted && "tabs-counted", className)}
      role="tablist"
      aria-label={label}
      onKeyDown={chooseByKey}
    >
      {options.map((option) => (
        <button
          key={option.value}
          type="button"
          className="tab"
          role="tab"
          aria-selected={option.value === value}
          tabIndex={option === tabStop ? 0 : -1}
          disabled={option.disabled}
          onClick={() => onChange(option.value)}
        >
          {option.label}
          {option.count !== undefined && <small>{option.count}</small>}
        </button>
      ))}
    </div>
  );
}
