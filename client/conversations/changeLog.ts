export interface ChangeLog<Change> {
  record(change: Change): void;
  /** Call it when a request starts; what it returns lists the changes since then, oldest first. */
  watch(): () => Change[];
}

interface Place<Change> {
  next?: Place<Change> & { change: Change };
}

/** A chain of which the log holds only the end: a change lives as long as a watcher from before it, and no longer. */
export function createChangeLog<Change>(): ChangeLog<Change> {
  let end: Place<Change> = {};
  return {
    record(change) {
      end.next = { change };
      end = end.next;
    },
    watch() {
      const start = end;
      return () => {
        const changes: Change[] = [];
        for (let place = start.next; place; place = place.next) changes.push(place.change);
        return changes;
      };
    },
  };
}
