import type { RailOrderState } from "../../conversations/folders/railArrangement.ts";
import type { SidebarScope } from "../../frame/navigation/navigationState.ts";

export interface RailDragItem extends SidebarScope {
  readonly key: string;
  /** Entries change places only within one. The compact rail is a single one. */
  readonly scope: "rail" | "spaces" | "personal-folders" | `space-folders:${string}`;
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
  const { scope } = dragged;
  const nameOf = (item: RailDragItem) => (scope === "rail" ? item.key : item.id);
  const names = shown.filter((item) => isSameRailScope(item, dragged)).map(nameOf);
  const moved = moveKeyInOrder(names, nameOf(dragged), nameOf(target), placement);
  if (scope === "rail") return { ...order, items: moved };
  if (scope === "spaces") return { ...order, spaces: moved };
  if (scope === "personal-folders") return { ...order, folders: moved };
  const spaceId = scope.slice("space-folders:".length);
  return { ...order, spaceFoldersBySpace: { ...order.spaceFoldersBySpace, [spaceId]: moved } };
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
