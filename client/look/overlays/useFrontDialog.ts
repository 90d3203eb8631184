import { useSyncExternalStore } from "react";

export function useFrontDialog(): Element | undefined {
  return useSyncExternalStore(watchBody, frontDialog);
}

/**
 * The modal dialog in front, outside of which nothing takes input. Every one of them stands in the body, and a search
 * through the whole page would take milliseconds in a long chat.
 */
export function frontDialog(): Element | undefined {
  return [...document.body.children].findLast((element) => element.matches("dialog:modal"));
}

function watchBody(onChange: () => void): () => void {
  const observer = new MutationObserver(onChange);
  observer.observe(document.body, { childList: true });
  return () => observer.disconnect();
}
