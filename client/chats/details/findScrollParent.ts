/** The nearest ancestor that scrolls up and down. */
export function findScrollParent(element: Element): HTMLElement | null {
  let parent = element.parentElement;
  while (parent && !/auto|scroll/.test(getComputedStyle(parent).overflowY)) parent = parent.parentElement;
  return parent;
}
