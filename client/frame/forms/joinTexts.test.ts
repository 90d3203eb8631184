import { expect, test } from "vitest";
import { joinTexts } from "./joinTexts.ts";

const BASE = "# План\n- [ ] Макет\n- [ ] Тираж\n";
const TICKED = BASE.replace("[ ] Макет", "[x] Макет");
const edit = (text: string, base = BASE) => ({ text, base });

test.each([
  ["around a line that was ticked", `Моё\n${BASE}- [ ] Моё`, TICKED, `Моё\n${TICKED}- [ ] Моё`],
  ["right above it", BASE.replace("- [ ] Макет", "Моё\n- [ ] Макет"), TICKED, TICKED.replace("- [x]", "Моё\n- [x]")],
  ["where others add, too", `${BASE}- [ ] Моё`, `${BASE}- [ ] Чужое`, `${BASE}- [ ] Моё\n- [ ] Чужое`],
  ["and the same tick", `${TICKED}- [ ] Моё`, `${TICKED}- [ ] Чужое`, `${TICKED}- [ ] Моё\n- [ ] Чужое`],
])("an edit takes over what others have changed: lines %s", (_, edited, stored, joined) => {
  expect(joinTexts(edit(edited), stored)?.trimEnd()).toBe(joined.trimEnd());
});

test("of lines that both have changed only the edited ones can stay, with all else that others have changed", () => {
  const renamed = BASE.replace("Макет", "Макеты");
  expect(joinTexts(edit(renamed), `${TICKED}- [ ] Чужое`)).toBeUndefined();
  expect(joinTexts(edit(renamed), `${TICKED}- [ ] Чужое`, true)).toBe(`${renamed}- [ ] Чужое`);
  const theirs = TICKED.replace("[ ] Тираж", "[x] Тираж");
  expect(joinTexts(edit(renamed), theirs, true)).toBe(renamed.replace("[ ] Тираж", "[x] Тираж").trimEnd());
  expect(joinTexts(edit("Моё", ""), "Чужое")).toBe("Моё\nЧужое");
});

test("a blank line has room for all who write on it, and can be taken out", () => {
  const blank = "# Факты\n\n# План";
  expect(joinTexts(edit("# Факты\nМоё\n# План", blank), "# Факты\nЧужое\n# План")).toBe(
    "# Факты\nМоё\nЧужое\n\n# План",
  );
  const table = "| Кто |\n| --- |";
  expect(joinTexts(edit(`${table}\n| Моё |`, table), `${table}\n\nЧужое`)).toBe(`${table}\n| Моё |\n\nЧужое`);
  expect(joinTexts(edit(`${table}\n\nМоё`, table), `${table}\n| Чужое |`)).toBe(`${table}\n| Чужое |\n\nМоё`);
  expect(joinTexts(edit("# Факты\n# План", blank), `${blank}\nЧужое`)).toBe("# Факты\n# План\nЧужое");
});
