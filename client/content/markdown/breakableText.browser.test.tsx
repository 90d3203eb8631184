import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import "../../look/base.css";
import { DocumentMarkdown } from "./DocumentMarkdown.tsx";

test("an endless word of kerned letters is laid out in a moment, and copied whole", async () => {
  const word = "a.".repeat(100_000);
  await document.fonts.load('15px "IBM Plex Sans"');
  const started = performance.now();
  await render(<DocumentMarkdown value={`\`\`\`${word}\nкод\n\`\`\``} />);
  const { container } = await render(<DocumentMarkdown value={word} />);
  expect(container.offsetHeight).toBeGreaterThan(1000);
  // Unbroken, it takes half a minute.
  expect(performance.now() - started).toBeLessThan(5000);
  getSelection()?.selectAllChildren(container);
  expect(getSelection()?.toString().trim() === word).toBe(true);
});

test("indented lines and lined-up columns keep their blanks, also when they are copied", async () => {
  const { container } = await render(<DocumentMarkdown value={"порты:  \n  веб   80"} />);
  getSelection()?.selectAllChildren(container);
  expect(getSelection()?.toString().trim()).toBe("порты:\n  веб   80");
});
