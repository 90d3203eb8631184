import type { HostLine } from "./hostLine.ts";
import type { WorldLink } from "./worldLink.ts";

/** Tells the host what the DevTools protocol does not. Its source runs in the preload's world, so it stands alone. */
export function watchPage(host: HostLine, link: WorldLink): void {
  const reportWindow = () => host.tell("windowChanged", document.hasFocus());
  for (const type of ["focus", "blur", "resize", "visibilitychange"]) addEventListener(type, reportWindow);
  addEventListener("fullscreenchange", () => host.tell("fullscreenChanged", document.fullscreenElement !== null), true);

  link.offer("permit", (permission: string, mediaTypes?: string[]) => host.ask("permit", permission, mediaTypes));
  link.offer("mayCapture", () => host.ask("mayCapture"));
  link.offer("mayOpen", (url: string, frameName: string) => {
    try {
      return host.askNow("mayOpen", url, frameName);
    } catch {
      // The page's policy forbids the question. The host is asked once the window is there.
      return true;
    }
  });

  // Only navigations to web addresses become requests, which the host gets to see anyway.
  navigation.addEventListener("navigate", (event) => {
    const { url, sameDocument } = event.destination;
    if (sameDocument || url.startsWith("http") || event.downloadRequest !== null) return;
    if (!host.askNow("mayNavigate", url)) event.preventDefault();
  });

  /** After the page's own listeners, and only if none of them has dealt with the event. */
  function byDefault(type: "click" | "auxclick" | "contextmenu", act: (event: MouseEvent, element: Element) => void) {
    const listener = (event: MouseEvent) => {
      if (!event.defaultPrevented && event.target instanceof Element) act(event, event.target);
    };
    addEventListener(type, () => addEventListener(type, listener, { once: true }), true);
  }

  // Left to Chromium, such a link would open in a window with tabs before anybody could refuse.
  for (const type of ["click", "auxclick"] as const) {
    byDefault(type, (event, element) => {
      const anchor = element.closest<HTMLAnchorElement>("a[href]:not([download])");
      const wantsWindow =
        anchor?.target === "_blank" || event.button === 1 || event.ctrlKey || event.metaKey || event.shiftKey;
      if (!anchor || !wantsWindow || event.button > 1) return;
      event.preventDefault();
      if (host.askNow("mayOpen", anchor.href, "")) open(anchor.href, "", "popup,noopener");
    });
  }

  // The host's menus cannot be drawn. Chromium's own serves for text, and is kept from offering "Back" elsewhere.
  byDefault("contextmenu", (event, element) => {
    const isEditable = element.matches(":read-write");
    const can = (command: string) => document.queryCommandEnabled(command);
    const hasSelection = String(getSelection()) !== "";
    const editFlags = {
      canUndo: can("undo"),
      canRedo: can("redo"),
      canCut: isEditable && hasSelection,
      canCopy: hasSelection,
      canPaste: isEditable,
      canSelectAll: true,
    };
    const formControlType = element.matches("input, textarea") ? "text-area" : "none";
    host.tell("contextMenu", { isEditable, formControlType, editFlags });
    if (!isEditable && !hasSelection) event.preventDefault();
  });
}
