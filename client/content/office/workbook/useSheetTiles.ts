import { useEffect, useEffectEvent, useMemo, useRef, useState } from "react";
import { apiGetSecurePreviewWindow } from "../../../core/endpoints/attachments.ts";
import type { PreviewTile } from "../../../records/securePreview.ts";
import { useRetry } from "../useRetry.ts";
import { sheetRows } from "./cellRules.ts";

/** Holds the tiles at every crossing of these rows and columns. For one sheet in its whole life. */
export function useSheetTiles(endpoint: string, token: string, rowStarts: number[], columnStarts: number[]) {
  const [tiles, setTiles] = useState<ReadonlyMap<string, PreviewTile>>(new Map());
  const asked = useRef(new Set<string>());
  const { attempt, failure, fail, retry } = useRetry(token);
  const needed = rowStarts.flatMap((row) => columnStarts.map((column) => ({ key: `${row}:${column}`, row, column })));

  /** A tile that has left the view goes when the next one comes, so that the rows are put together only once. */
  function hold(key: string, tile: PreviewTile) {
    const wanted = new Set(asked.current);
    setTiles((held) => new Map([...held].filter(([other]) => wanted.has(other))).set(key, tile));
  }

  const followView = useEffectEvent(() => {
    const before = asked.current;
    asked.current = new Set(needed.map(({ key }) => key));
    for (const { key, row, column } of needed) {
      if (before.has(key)) continue;
      apiGetSecurePreviewWindow(token, endpoint, row, column).then(
        (tile) => asked.current.has(key) && hold(key, tile),
        (error: unknown) => asked.current.delete(key) && fail(error),
      );
    }
  });
  const neededKeys = needed.map(({ key }) => key).join();
  useEffect(() => followView(), [neededKeys, attempt]);

  const rows = useMemo(() => sheetRows([...tiles.values()]), [tiles]);
  const isMissing = needed.some(({ key }) => !tiles.has(key));
  if (failure && !isMissing) retry();
  return { rows, isLoading: isMissing && !failure, failed: failure !== undefined, retry };
}
