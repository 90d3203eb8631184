import type { RailOrderState } from "../../conversations/folders/railArrangement.ts";
import type { SidebarScope } from "../../frame/navigation/navigationState.ts";

export interface RailDragItem extends SidebarScope {
  readonly key: string;
  /** Entries change places only within one. The compact rail is a single one. */
  readonly scope: "rail" | "spaces" | "personal-folders";
}

export interface RailDrag {
  readonly item: RailDragItem;
  readonly element: Element;
}

export interface RailDropTarget {
  readonly item: RailDragItem;
  readonly placement: "before" | "after";
}

export function isSameRailScope(a: RailDragItem, b: RailDragItem): boolean {
  return a.scope === b.scope;
}

/** `shown` are all entries of the rail as they stand now. */
export function reorderRailItem(
  order: RailOrderState,
  shown: readonly RailDragItem[],
  dragged: RailDragItem,
  { item: target, placement }: RailDropTarget,
): RailOrderState {
  const list = ({ rail: "items", spaces: "spaces", "personal-folders": "folders" } as const)[dragged.scope];
  const nameOf = (item: RailDragItem) => (list === "items" ? item.key : item.id);
  const names = shown.filter((item) => isSameRailScope(item, dragged)).map(nameOf);
  return { ...order, [list]: moveKeyInOrder(names, nameOf(dragged), nameOf(target), placement) };
}

export function moveKeyInOrder(
  order: readonly string[],
  moved: string,
  target: string,
  placement: RailDropTarget["placement"],
): readonly string[] {
  const others = order.filter((key) => key !== moved);
  const place = others.indexOf(target);
  return place < 0 ? order : others.toSpliced(placement === "after" ? place + 1 : place, 0, moved);
}
