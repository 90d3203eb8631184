import type { Paragraph } from "mdast";
import { expect, test } from "vitest";
import { markdownAstToText } from "../../core/messageText/plainTextRules.ts";
import { readMarkdown } from "../../core/messageText/readMarkdown.ts";
import { cellsToTables } from "./cellsToTables.ts";

test.for([
  ["План:\nИмя\tФакт\n**Александр Иванов**\t38\nИтого", ["paragraph", "table 2 × 2", "paragraph"]],
  ["&#9;Факт\tПлан  \nКазань\t412\t400", ["table 2 × 3"]],
  ["Отдел\tИмя\nПродажи\tАнна\n&#9;Иван", ["table 3 × 2"]],
  ["&#9;Факт\nКазань\t412", ["table 2 × 2"]],
  ["веб\t80", ["paragraph"]],
  ["если:\n&#9;раз\n&#9;два", ["paragraph"]],
] as const)("only rows of cells are a table: %j", ([text, expected]) => {
  const blocks = cellsToTables(readMarkdown(text)?.children[0] as Paragraph);
  expect(
    blocks.map((block) =>
      block.type === "table"
        ? `table ${block.children.length - 1} × ${block.children[1]?.children.length}`
        : block.type,
    ),
  ).toEqual(expected);
  expect(blocks.map(markdownAstToText).join(" ")).toContain(text.slice(-2).trim());
});
