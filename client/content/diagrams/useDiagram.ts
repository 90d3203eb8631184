import { useEffect, useState, useSyncExternalStore, type RefObject } from "react";
import { areTypographyFontsLoaded } from "../../look/fonts/waitForTypographyFonts.ts";
import { useApp } from "../../runtime/context.ts";
import { diagramStore } from "./DiagramStore.ts";
import { currentTheme } from "./diagramTheme.ts";

/** Draws a diagram once its block is on screen. Until a new outcome is there, the one before stays. */
export function useDiagram(source: string, block: RefObject<HTMLElement | null>) {
  const store = useApp().resource(diagramStore);
  const theme = useSyncExternalStore(watchTheme, currentTheme);
  const hasFonts = useSyncExternalStore(watchFonts, areTypographyFontsLoaded);
  const renderKey = [theme, hasFonts, source].join("::");
  const [outcome, setOutcome] = useState(() => store.outcome(renderKey));
  const [tries, setTries] = useState(0);

  useEffect(() => {
    const wanted = new AbortController();
    const sight = new IntersectionObserver(async (entries) => {
      if (!entries.some((entry) => entry.isIntersecting)) return;
      sight.disconnect();
      const drawn = await store.draw(renderKey, source, theme, wanted.signal);
      if (drawn && !wanted.signal.aborted) setOutcome(drawn);
    });
    if (block.current) sight.observe(block.current);
    return () => {
      wanted.abort();
      sight.disconnect();
    };
  }, [store, renderKey, source, theme, block, tries]);

  function retry() {
    setOutcome(undefined);
    setTries(tries + 1);
  }

  return { ...outcome, theme, retry };
}

function watchTheme(onChange: () => void): () => void {
  const observer = new MutationObserver(onChange);
  observer.observe(document.documentElement, { attributeFilter: ["data-theme"] });
  return () => observer.disconnect();
}

function watchFonts(onChange: () => void): () => void {
  document.fonts.addEventListener("loadingdone", onChange);
  return () => document.fonts.removeEventListener("loadingdone", onChange);
}
