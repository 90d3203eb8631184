import { useEffect, useRef, useState } from "react";
import { findScrollParent } from "./findScrollParent.ts";

/** Tells when a page's hero has scrolled out of view. `showHero` brings it back, with the focus on its heading. */
export function useCollapsingDetailsHeader() {
  const heroRef = useRef<HTMLDivElement>(null);
  const [collapsed, setCollapsed] = useState(false);

  useEffect(() => {
    const hero = heroRef.current;
    if (!hero) return;
    const scroller = findScrollParent(hero);
    const measure = () => {
      const { height, bottom } = hero.getBoundingClientRect();
      setCollapsed(height > 0 && bottom <= (scroller?.getBoundingClientRect().top ?? 0) + 1);
    };
    const listening = new AbortController();
    addEventListener("scroll", measure, { capture: true, passive: true, signal: listening.signal });
    addEventListener("resize", measure, { signal: listening.signal });
    // Also reports the first size.
    const sizes = new ResizeObserver(measure);
    sizes.observe(hero);
    return () => {
      listening.abort();
      sizes.disconnect();
    };
  }, []);

  function showHero() {
    heroRef.current?.scrollIntoView({ block: "start", behavior: "instant" });
    heroRef.current?.querySelector<HTMLElement>("h2, .input")?.focus({ preventScroll: true });
  }

  return { heroRef, collapsed, showHero };
}
