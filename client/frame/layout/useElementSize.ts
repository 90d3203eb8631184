import { useCallback, useState } from "react";
import { keepIfSame } from "../../records/sameRecord.ts";

export interface Size {
  width: number;
  height: number;
}

/** The inner size of the element that gets the ref, known before it is first painted. The last one outlives it. */
export function useElementSize(): [Size, (element: HTMLElement | null) => (() => void) | undefined] {
  const [size, setSize] = useState<Size>({ width: 0, height: 0 });
  const ref = useCallback((element: HTMLElement | null) => {
    if (!element) return undefined;
    const measure = () => {
      const measured = { width: element.clientWidth, height: element.clientHeight };
      setSize((held) => keepIfSame(held, measured));
    };
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    return () => observer.disconnect();
  }, []);
  return [size, ref];
}
