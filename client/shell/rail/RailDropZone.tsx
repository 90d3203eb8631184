import { useEffect } from "react";
import { useApp } from "../../runtime/context.ts";
import { isSameRailScope } from "./railDragging.ts";
import { entriesIn, entryAround, itemOf, moveEntry } from "./railEntries.ts";
import "./RailDropZone.css";

const DRAGGED = "draggingRailFilterButton";
const DROP_MARKS = { before: "railFilterDropBefore", after: "railFilterDropAfter" } as const;

/** Mounted for as long as a drag lasts: the dragged entry's neighbours take the drop and show where it would land. */
export function RailDropZone({ dragged }: { dragged: HTMLElement }) {
  const app = useApp();

  useEffect(() => {
    const list = dragged.parentElement;
    if (!list) return;
    const entries = () => entriesIn(list);

    function targetOf({ target, clientY }: DragEvent) {
      const element = entryAround(target);
      if (!element || element === dragged || !isSameRailScope(itemOf(element), itemOf(dragged))) return undefined;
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
      if (target) moveEntry(app, dragged, target);
    }

    const listening = new AbortController();
    const { signal } = listening;
    list.addEventListener("dragenter", offer, { signal });
    list.addEventListener("dragover", offer, { signal });
    list.addEventListener("dragleave", unmark, { signal });
    list.addEventListener("drop", drop, { signal });
    dragged.classList.add(DRAGGED);
    return () => {
      listening.abort();
      unmark();
      dragged.classList.remove(DRAGGED);
    };
  }, [app, dragged]);

  return null;
}
