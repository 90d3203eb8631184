/** Rows are rendered in blocks, so that React and the browser can both skip a block as a whole. */
export interface RowBlock<Row> {
  readonly key: number;
  readonly rows: readonly Row[];
}

/** Blocks stand in chapters in the same way: in every frame the browser looks at each thing that it skips. */
export type Chapter<Row> = RowBlock<RowBlock<Row>>;

const BLOCK_SIZE = 25;
const CHAPTER_SIZE = 16;

/** History grows upwards a few blocks at a time; they join the first chapter for as long as it has room. */
export function regroupChapters<Row>(held: readonly Chapter<Row>[], blocks: readonly RowBlock<Row>[]): Chapter<Row>[] {
  const [first] = held;
  const above = blocks.slice(
    0,
    Math.max(
      blocks.findIndex(({ key }) => key === first?.rows[0]?.key),
      0,
    ),
  );
  const joins = first && above.length > 0 && above.length + first.rows.length <= CHAPTER_SIZE;
  return regroup(joins ? held.with(0, { ...first, rows: [...above, ...first.rows] }) : held, blocks, CHAPTER_SIZE);
}

/** The blocks for `rows`: a row stays in its block, and a block in which nothing changed stays the same object. */
export function regroup<Row extends { key: string | number }>(
  held: readonly RowBlock<Row>[],
  rows: readonly Row[],
  size = BLOCK_SIZE,
): RowBlock<Row>[] {
  // Most changes are at the end. A block stays untouched when its rows, and the row after them, stand where they stood.
  let kept = 0;
  let keptRows = 0;
  for (const block of held) {
    const next = held[kept + 1]?.rows[0];
    if (!next || next !== rows[keptRows + block.rows.length]) break;
    if (block.rows.some((row, index) => row !== rows[keptRows + index])) break;
    kept++;
    keptRows += block.rows.length;
  }
  const freeKey = held.reduce((key, block) => Math.max(key, block.key + 1), 0);
  return [...held.slice(0, kept), ...regroupAll(held.slice(kept), rows.slice(keptRows), size, freeKey)];
}

function regroupAll<Row extends { key: string | number }>(
  held: readonly RowBlock<Row>[],
  rows: readonly Row[],
  size: number,
  freeKey: number,
): RowBlock<Row>[] {
  const homes = new Map<string | number, number>();
  for (const block of held) for (const row of block.rows) homes.set(row.key, block.key);
  const heldByKey = new Map(held.map((block) => [block.key, block]));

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
