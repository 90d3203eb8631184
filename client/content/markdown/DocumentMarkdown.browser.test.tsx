import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import { page } from "vitest/browser";
import { DocumentMarkdown } from "./DocumentMarkdown.tsx";

test("a table of contents leads to its headings", async () => {
  const far = "строка\n\n".repeat(200);
  await render(
    <DocumentMarkdown value={`[к срокам](#сроки-и-цены-2026)\n\n${far}## Сроки и «цены», 2026\n\n${far}`} />,
  );
  await page.getByRole("link").click();
  expect(document.querySelector("h2")?.getBoundingClientRect().top).toBeCloseTo(0, 0);
});
