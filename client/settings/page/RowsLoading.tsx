import { Skeleton } from "../../look/status/Skeleton.tsx";

/** Holds the place of a list's first row and says what it waits for. */
export function RowsLoading({ text }: { text: string }) {
  return (
    <div className="listRow" role="status">
      <Skeleton className="listRowIcon" />
      <span className="listRowText">
        <small>{text}</small>
      </span>
    </div>
  );
}
