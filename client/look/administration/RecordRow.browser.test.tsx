import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { page } from "vitest/browser";
import { Button } from "../controls/Button.tsx";
import { RecordRow } from "./RecordRow.tsx";

test("a row that is deleted with the focus on it hands that to its neighbour", async () => {
  const rows = (titles: string[]) => (
    <ul>
      {titles.map((title) => (
        <RecordRow key={title} title={title}>
          <Button>{`Удалить ${title}`}</Button>
        </RecordRow>
      ))}
    </ul>
  );
  const screen = await render(rows(["А", "Б", "В"]));
  page.getByRole("button", { name: "Удалить Б" }).element().focus();
  await screen.rerender(rows(["А", "В"]));
  expect(document.activeElement?.textContent).toBe("Удалить В");
  await screen.rerender(rows(["А"]));
  expect(document.activeElement?.textContent).toBe("Удалить А");
});
