import { expect, test } from "vitest";
import { joinMemoTexts } from "./joinMemoTexts.ts";

const BASE = "# План\n- [ ] Макет\n- [ ] Тираж\n";
const TICKED = BASE.replace("[ ] Макет", "[x] Макет");

test.each([
  ["around a line that was ticked", `Моё\n${BASE}- [ ] Моё`, TICKED, `Моё\n${TICKED}- [ ] Моё`],
  ["right above it", BASE.replace("- [ ] Макет", "Моё\n- [ ] Макет"), TICKED, TICKED.replace("- [x]", "Моё\n- [x]")],
  ["where others add, too", `${BASE}- [ ] Моё`, `${BASE}- [ ] Чужое`, `${BASE}- [ ] Чужое\n- [ ] Моё`],
  ["and the same tick", `${TICKED}- [ ] Моё`, `${TICKED}- [ ] Чужое`, `${TICKED}- [ ] Чужое\n- [ ] Моё`],
])("an edit takes over what others have changed: lines %s", (_, edited, stored, joined) => {
  expect(joinMemoTexts(BASE, edited, stored)?.trimEnd()).toBe(joined.trimEnd());
});

test("of lines that both have changed only the edited ones can stay, with all else that others have changed", () => {
  const renamed = BASE.replace("Макет", "Макеты");
  expect(joinMemoTexts(BASE, renamed, `${TICKED}- [ ] Чужое`)).toBeUndefined();
  expect(joinMemoTexts(BASE, renamed, `${TICKED}- [ ] Чужое`, true)).toBe(`${renamed}- [ ] Чужое`);
  expect(joinMemoTexts("", "Моё", "Чужое")).toBe("Чужое\nМоё");
});
