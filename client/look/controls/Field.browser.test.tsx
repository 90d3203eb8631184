import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { page, userEvent } from "vitest/browser";
import { TextField } from "./Field.tsx";
import "../base.css";

test("a number stays as it was typed while the page is scrolled over it", async () => {
  await render(
    <div style={{ height: 3000 }} onWheel={() => {}}>
      <TextField label="Минут" type="number" defaultValue={75} />
    </div>,
  );
  const field = page.getByLabelText("Минут");
  await field.click();
  await userEvent.wheel(field, { delta: { y: 100 } });
  await expect.poll(() => scrollY).toBeGreaterThan(0);
  await expect.element(field).toHaveValue(75);
});
