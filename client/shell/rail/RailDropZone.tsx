import { useEffect } from "react";
import { railOrder, railOrderKey, type RailOrderState } from "../../conversations/folders/railArrangement.ts";
import { writeStored } from "../../core/storage/webStorage.ts";
import { useApp } from "../../runtime/context.ts";
import { currentUserId } from "../../session/login.ts";
import { isSameRailScope, reorderRailItem, type RailDrag, type RailDragItem } from "./railDragging.ts";
import "./RailDropZone.css";

const ENTRY = "[data-rail-item]";
const DRAGGED = "draggingRailFilterButton";
const DROP_MARKS = { before: "railFilterDropBefore", after: "railFilterDropAfter" } as const;

/** Mounted for as long as a drag lasts: the dragged entry's neighbours take the drop and show where it would land. */
export function RailDropZone({ drag, order }: { drag: RailDrag; order: RailOrderState }) {
  const app = useApp();

  useEffect(() => {
    const list = drag.element.parentElement;
    if (!list) return;
    const entries = () => [...list.querySelectorAll<HTMLElement>(ENTRY)];

    function targetOf({ target, clientY }: DragEvent) {
      const element = target instanceof Element ? target.closest<HTMLElement>(ENTRY) : null;
      if (!element || element === drag.element || !isSameRailScope(itemOf(element), drag.item)) return undefined;
      const { top, height } = element.getBoundingClientRect();
      return { element, item: itemOf(element), placement: clientY > top + height / 2 ? "after" : "before" } as const;
    }

    function unmark() {
      for (const entry of entries()) entry.classList.remove(DROP_MARKS.before, DROP_MARKS.after);
    }

    function offer(event: DragEvent) {
      const target = targetOf(event);
      unmark();
      if (!target) return;
      event.preventDefault();
      if (event.dataTransfer) event.dataTransfer.dropEffect = "move";
      target.element.classList.add(DROP_MARKS[target.placement]);
    }

    function drop(event: DragEvent) {
      event.preventDefault();
      const target = targetOf(event);
      if (!target) return;
      const changed = reorderRailItem(order, entries().map(itemOf), drag.item, target);
      app.slice(railOrder).set({ changed });
      writeStored(railOrderKey(currentUserId(app)), JSON.stringify(changed));
    }

    const listening = new AbortController();
    const { signal } = listening;
    list.addEventListener("dragenter", offer, { signal });
    list.addEventListener("dragover", offer, { signal });
    list.addEventListener("dragleave", unmark, { signal });
    list.addEventListener("drop", drop, { signal });
    drag.element.classList.add(DRAGGED);
    return () => {
      listening.abort();
      unmark();
      drag.element.classList.remove(DRAGGED);
    };
  }, [app, drag, order]);

  return null;
}

function itemOf(entry: HTMLElement): RailDragItem {
  return JSON.parse(entry.dataset.railItem ?? "");
}
