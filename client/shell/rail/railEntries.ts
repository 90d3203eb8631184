import { railOrder, readRailOrderState, saveRailOrder } from "../../conversations/folders/railArrangement.ts";
import type { AppRuntime } from "../../runtime/runtime.ts";
import { currentUserId } from "../../session/login.ts";
import { isSameRailScope, reorderRailItem, type RailDragItem, type RailDropTarget } from "./railDragging.ts";

const ENTRY = "[data-rail-item]";

export function entryAround(target: EventTarget | null): HTMLElement | null {
  return target instanceof Element ? target.closest<HTMLElement>(ENTRY) : null;
}

/** All entries of the rail as they stand now. */
export function entriesIn(list: Element): HTMLElement[] {
  return [...list.querySelectorAll<HTMLElement>(ENTRY)];
}

export function itemOf(entry: HTMLElement): RailDragItem {
  return JSON.parse(entry.dataset.railItem ?? "");
}

/** Those that this one may change places with, and itself. */
export function peersOf(entry: HTMLElement): RailDragItem[] {
  const own = itemOf(entry);
  return itemsAround(entry).filter((item) => isSameRailScope(item, own));
}

export function moveEntry(app: AppRuntime, entry: HTMLElement, target: RailDropTarget): void {
  const order = app.slice(railOrder).get().changed ?? readRailOrderState(currentUserId(app));
  saveRailOrder(app, reorderRailItem(order, itemsAround(entry), itemOf(entry), target));
}

function itemsAround({ parentElement: list }: HTMLElement): RailDragItem[] {
  return list ? entriesIn(list).map(itemOf) : [];
}
