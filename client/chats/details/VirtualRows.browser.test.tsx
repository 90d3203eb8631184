import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { page } from "vitest/browser";
import { VirtualRows } from "./VirtualRows.tsx";

test("the row with the focus stays in the page when the list scrolls away from it", async () => {
  const names = Array.from({ length: 500 }, (_, index) => `Участник ${index}`);
  await render(
    <div data-testid="page" style={{ height: 400, overflow: "auto" }}>
      <VirtualRows label="Участники" items={names} keyOf={String}>
        {(name) => <button type="button">{name}</button>}
      </VirtualRows>
    </div>,
  );
  const first = page.getByRole("button", { name: "Участник 0", exact: true });
  (first.element() as HTMLElement).focus();
  page.getByTestId("page").element().scrollTop = 20_000;
  await expect.element(page.getByRole("button", { name: "Участник 360" })).toBeInTheDocument();
  await expect.element(first).toHaveFocus();
});
