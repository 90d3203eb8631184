import { expect, test } from "vitest";
import { memoNavigationItems, parseMemoSections, splitPlan } from "./memoRules.ts";

test.each(["\n", "\r\n"])("tasks know their line in the whole document, with the line end %j", (lineEnd) => {
  const lines = [
    "Вступление",
    "# Факты",
    "## Не раздел",
    "# План",
    "- [x] Готово",
    "Срок: май",
    "* [ ] Открыто",
    "-  [ ] Не задача",
  ];
  const [facts, plan] = parseMemoSections(lines.join(lineEnd));
  expect(facts?.lines).toEqual(["## Не раздел"]);
  expect(plan && splitPlan(plan)).toEqual({
    tasks: [
      { line: 4, done: true, text: "Готово" },
      { line: 6, done: false, text: "Открыто" },
    ],
    rest: "Срок: май\n-  [ ] Не задача",
  });
});

test("the menus offer each added section once", () => {
  const labels = memoNavigationItems("# Риски\n# Полезное\n# \n# Риски\n#Слитно").map(({ label }) => label);
  expect(labels).toEqual(["Факты", "Принятые решения", "План", "Риски"]);
});
