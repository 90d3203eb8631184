import type { Paragraph, PhrasingContent, Table } from "mdast";

/**
 * Lines with tabs. One of the first two has a tab behind a word: else they only indent. With "^" and ".", which know rarer
 * line ends, too, a long text of those would freeze the page.
 */
const ROWS = /\n?(?<![^\n])((?=(?:\t[^\n]*\n)?[ \t]*\S[^\t\n]*\t)[^\t\n]*\t[^\n]*(?:\n[^\t\n]*\t[^\n]*)+)\n?/;

/** What is copied from a spreadsheet comes as lines with tabs. Only in a table do its columns stand straight. */
export function cellsToTables(paragraph: Paragraph): (Paragraph | Table)[] {
  // Stands for bold words, links and the like: the parser leaves none in a text.
  const SIGN = "\0";
  const marked = paragraph.children.filter(({ type }) => type !== "text" && type !== "break");
  const text = paragraph.children.map((node) =>
    node.type === "text" ? node.value : node.type === "break" ? "\n" : SIGN,
  );
  const parts = text.join("").split(ROWS);
  if (parts.length === 1) return [paragraph];

  const contentOf = (words: string): PhrasingContent[] =>
    words.split(/(\0)/).flatMap((value) => (value === SIGN ? (marked.shift() ?? []) : { type: "text", value }));
  return parts.flatMap((part, index): (Paragraph | Table)[] => {
    if (index % 2 === 0) return part ? [{ type: "paragraph", children: contentOf(part) }] : [];
    const rows = part.split("\n").map((row) => row.split("\t"));
    // With an empty head, since the first row is often like all others.
    const children = [[], ...rows].map((row): Table["children"][number] => ({
      type: "tableRow",
      children: row.map((cell) => ({ type: "tableCell", children: contentOf(cell) })),
    }));
    return [{ type: "table", children }];
  });
}
