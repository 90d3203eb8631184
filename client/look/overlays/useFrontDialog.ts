import { useSyncExternalStore } from "react";

/** The modal dialog in front, outside of which nothing takes input. Every one of them stands in the body. */
export function useFrontDialog(): Element | undefined {
  return useSyncExternalStore(watchBody, frontDialog);
}

function frontDialog(): Element | undefined {
  return [...document.querySelectorAll("dialog:modal")].at(-1);
}

function watchBody(onChange: () => void): () => void {
  const observer = new MutationObserver(onChange);
  observer.observe(document.body, { childList: true });
  return () => observer.disconnect();
}
