const CONTROL = ":is(button, input, select, textarea):enabled, a[href], [tabindex]";
const AREA = `${CONTROL}, section, dialog`;
/** Whoever knows a better place has taken the focus there by then. */
const HESITATION_MS = 150;

/**
 * When what has the focus is removed, that falls to the top of the page, where arrows and Escape do nothing. Here it
 * goes on to the next row of the list instead, or else to the area around.
 */
export function keepFocus(): void {
  // The last focus of the page and of each dialog and menu over it. The one in front comes last.
  const places = new Map<Element | null, Element>();
  const removals = new MutationObserver(follow);

  function follow(changes: readonly MutationRecord[]) {
    let isMoved = false;
    for (const change of changes) {
      for (const [layer, place] of places) {
        const removed = [...change.removedNodes].find((node) => node.contains(place));
        // What is only moved is back by now.
        if (!(removed instanceof Element) || place.isConnected) continue;
        isMoved = true;
        if (layer && !layer.isConnected) places.delete(layer);
        else places.set(layer, successorOf(place, removed, change));
      }
    }
    if (!isMoved) return;
    watch();
    setTimeout(() => {
      if (document.activeElement === document.body) focusAt([...places.values()].at(-1));
    }, HESITATION_MS);
  }

  /** Only the children of what lies around the focus: the rest of the page changes far more often. */
  function watch() {
    removals.disconnect();
    for (const place of places.values())
      for (let around = place.parentNode; around; around = around.parentNode)
        removals.observe(around, { childList: true });
  }

  document.addEventListener("focusin", ({ target }) => {
    if (!(target instanceof Element)) return;
    follow(removals.takeRecords());
    places.delete(layerOf(target));
    places.set(layerOf(target), target);
    watch();
  });
  document.addEventListener("focusout", ({ target, relatedTarget }) => {
    if (relatedTarget || !(target instanceof Element)) return;
    // A press beside everything gives the focus up. One that was disabled has only lost it.
    queueMicrotask(() => {
      if (document.activeElement === document.body && target.isConnected && !target.matches(":disabled"))
        places.delete(layerOf(target));
    });
  });
}

function layerOf(element: Element): Element | null {
  return element.closest("dialog, [popover]");
}

function successorOf(
  place: Element,
  removed: Element,
  { target, nextSibling, previousSibling }: MutationRecord,
): Element {
  const isRow = removed instanceof HTMLLIElement || (removed === place && removed.matches("div"));
  const row = isRow && (likeOf(removed, nextSibling) ?? likeOf(removed, previousSibling, "previousSibling"));
  if (!row) return target as Element;
  const control = removed === place ? null : row.querySelector(CONTROL);
  if (!control && !row.hasAttribute("tabindex")) row.tabIndex = -1;
  return control ?? row;
}

/** The nearest row of the same list on one side of the gap. */
function likeOf(removed: Element, start: Node | null, side: "nextSibling" | "previousSibling" = "nextSibling") {
  for (let node = start; node; node = node[side])
    if (node instanceof HTMLElement && node.isConnected && isLike(node, removed)) return node;
  return undefined;
}

function isLike(one: Element, other: Element): boolean {
  return one.tagName === other.tagName && one.classList[0] === other.classList[0];
}

function focusAt(place: Element | undefined): void {
  const heir = place?.closest<HTMLElement>(AREA);
  if (!heir) return;
  if (heir.tabIndex < 0) heir.tabIndex = -1;
  heir.focus({ preventScroll: true });
}
