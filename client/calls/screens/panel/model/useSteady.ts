import { useCallback, useLayoutEffect, useRef, useState } from "react";
import { isSameRecord } from "../../../../records/sameRecord.ts";

/** The value of the last drawing for as long as the new one says the same. */
export function useSteady<T>(value: T): T {
  const [held, hold] = useState(value);
  if (isSameRecord(held, value)) return held;
  hold(value);
  return value;
}

/** One function for the component's whole life that does what the newest `handle` does. */
export function useSteadyHandler<T>(handle: (value: T) => void): (value: T) => void {
  const newest = useRef(handle);
  useLayoutEffect(() => {
    newest.current = handle;
  });
  return useCallback((value) => newest.current(value), []);
}
