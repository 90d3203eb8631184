/** Rows are rendered in blocks, so that React and the browser can both skip a block as a whole. */
export interface RowBlock<Row> {
  readonly key: number;
  readonly rows: readonly Row[];
}

const BLOCK_SIZE = 25;

/** The blocks for `rows`: a row stays in its block, and a block in which nothing changed stays the same object. */
export function regroup<Row extends { key: string }>(
  held: readonly RowBlock<Row>[],
  rows: readonly Row[],
  size = BLOCK_SIZE,
): RowBlock<Row>[] {
  const homes = new Map<string, number>();
  for (const block of held) for (const row of block.rows) homes.set(row.key, block.key);
  const heldByKey = new Map(held.map((block) => [block.key, block]));
  let freeKey = held.reduce((key, block) => Math.max(key, block.key + 1), 0);

  const made = new Map<number, { key: number; rows: Row[] }>();
  let open: { key: number; rows: Row[] } | undefined;
  for (const [index, row] of rows.entries()) {
    const home = homes.get(row.key);
    // A row that was sorted anew may find its block closed already; it then counts as new.
    const opensHome = home !== undefined && !made.has(home);
    const isLateArrival = homes.get(rows[index + 1]?.key ?? "") === open?.key;
    if (!open || opensHome || (home !== open.key && open.rows.length >= size && !isLateArrival)) {
      open = { key: opensHome ? home : freeKey++, rows: [] };
      made.set(open.key, open);
    }
    open.rows.push(row);
  }

  return [...made.values()].map((block) => {
    const before = heldByKey.get(block.key);
    const unchanged = before?.rows.length === block.rows.length && before.rows.every((row, i) => row === block.rows[i]);
    return unchanged ? before : block;
  });
}
