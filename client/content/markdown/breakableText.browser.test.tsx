import { expect, test } from "vitest";
import { render } from "vitest-browser-react";
import "../../look/base.css";
import { breakableText } from "./breakableText.tsx";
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

test("an endless word fills its lines", async () => {
  const style = { font: "15px monospace", width: "90.5ch", overflowWrap: "anywhere" } as const;
  const heightOf = async (text: string) =>
    (await render(<div style={style}>{breakableText(text)}</div>)).container.offsetHeight;
  expect(await heightOf("я".repeat(450))).toBe(await heightOf(`${"я".repeat(90)} `.repeat(5)));
});

test("indented lines and lined-up columns keep their blanks, also when they are copied", async () => {
  const { container } = await render(<DocumentMarkdown value={"порты:  \n  веб   80  \n x"} />);
  getSelection()?.selectAllChildren(container);
  expect(getSelection()?.toString().trim()).toBe("порты:\n  веб   80\n x");
});

test("lines of code scroll in place of breaking, so that columns stay below each other", async () => {
  const { container } = await render(<DocumentMarkdown value={`\`\`\`\n${"столбец ".repeat(500)}\n\`\`\``} />);
  const code = container.querySelector("pre");
  expect(code?.scrollWidth).toBeGreaterThan(code?.clientWidth ?? Infinity);
});
