import type { KeyboardEvent, ReactNode } from "react";

export interface Option<V> {
  value: V;
  label: ReactNode;
  /** Accessible name, when the label is too short to be one. */
  name?: string;
  disabled?: boolean;
}

export interface OptionGroupProps<V, O = Option<V>> {
  /** Accessible name of the group. */
  label: string;
  options: readonly O[];
  value: V;
  onChange: (value: V) => void;
  className?: string;
}

/** The one option that Tab stops at: the chosen one, else the first that can be chosen. */
export function tabStopOf<V>(options: readonly Option<V>[], value: V): Option<V> | undefined {
  const enabled = options.filter((option) => !option.disabled);
  return enabled.find((option) => option.value === value) ?? enabled[0];
}

/** Arrows, Home and End choose among the group's buttons. */
export function chooseByKey(event: KeyboardEvent<HTMLElement>): void {
  const buttons = [...event.currentTarget.querySelectorAll<HTMLElement>("button:enabled")];
  const at = buttons.indexOf(event.target as HTMLElement);
  const places: Record<string, number> = {
    ArrowLeft: at - 1,
    ArrowUp: at - 1,
    ArrowRight: at + 1,
    ArrowDown: at + 1,
    Home: 0,
    End: -1,
  };
  const place = places[event.key];
  if (place === undefined || event.altKey || event.metaKey) return;
  event.preventDefault();
  const next = buttons.at(place % buttons.length);
  next?.focus();
  next?.click();
}
