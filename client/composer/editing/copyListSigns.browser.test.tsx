import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { userEvent } from "vitest/browser";
import { RichComposer } from "../RichComposer.tsx";

test.each([
  ["a list", "Купить:\n\n3. **чай**\n   - зелёный\n4. сок", "Купить:\n\n3. чай\n    - зелёный\n4. сок"],
  ["a single point", "- npm ci", "npm ci"],
])("%s that is cut comes into a plain field as it is read", async (_, value, expected) => {
  const screen = await render(
    <RichComposer value={value} mentions={[]} placeholder="Текст" canSubmit onChange={() => {}} onSubmit={() => {}} />,
  );
  const field = screen.getByRole("textbox");
  await field.click();
  await userEvent.keyboard("{ControlOrMeta>}a{/ControlOrMeta}");
  const clipboardData = new DataTransfer();
  field.element().dispatchEvent(new ClipboardEvent("cut", { clipboardData, bubbles: true, cancelable: true }));
  expect(clipboardData.getData("text/plain")).toBe(expected);
});
