import { defaultRangeExtractor, type Range } from "@tanstack/react-virtual";
import { useState } from "react";

/** For a virtual list: the row with the focus stays in the page, however far that scrolls. */
export function useFocusedRow() {
  const [focused, setFocused] = useState(-1);
  return {
    setFocused,
    rangeExtractor(range: Range) {
      const shown = defaultRangeExtractor(range);
      const isShown = focused < 0 || focused >= range.count || shown.includes(focused);
      return isShown ? shown : [...shown, focused].toSorted((a, b) => a - b);
    },
  };
}
