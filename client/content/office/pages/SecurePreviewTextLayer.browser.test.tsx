import { expect, test, vi } from "vitest";
import { render } from "vitest-browser-react";
import { page } from "vitest/browser";
import { documentOf } from "../../../core/messageSelection/documentHtml.ts";
import "../../../look/base.css";
import type { PreviewTextRun } from "../../../records/securePreview.ts";
import { AppContext } from "../../../runtime/context.ts";
import { createAppRuntime } from "../../../runtime/runtime.ts";
import { SecurePreviewTextLayer } from "./SecurePreviewTextLayer.tsx";

const MESSAGE_LINK = "velmo://conversation/a?message=b";

function show(runs: PreviewTextRun[], onOpenMessageLink = (_href: string) => false) {
  return render(
    <AppContext value={createAppRuntime([])}>
      <SecurePreviewTextLayer {...{ runs, onOpenMessageLink }} pageRatio={1} query="" activeRunIndex={undefined} />
    </AppContext>,
  );
}

test("a message link opens at once, an outer one after a question, and no other kind is a link", async () => {
  const opened = vi.spyOn(window, "open").mockReturnValue(null);
  const links = [
    MESSAGE_LINK,
    "https://bank.ru%2F@example.org/",
    "javascript:alert(1)",
    " java\tscript:alert(1)",
    "file:///etc",
    "/api",
  ];
  const runs = links.map((link, order) => ({ text: `${order} `, link, order, x: 0, y: 0, width: 0.01, height: 0.01 }));
  const onOpenMessageLink = vi.fn((href: string) => href === MESSAGE_LINK);
  await show(runs, onOpenMessageLink);

  const anchors = [...document.querySelectorAll("a")];
  expect(anchors.map(({ href }) => href)).toEqual(links.slice(0, 2));
  for (const anchor of anchors) anchor.click();
  await expect.element(page.getByRole("alertdialog").getByText("https://example.org/")).toBeVisible();
  expect(onOpenMessageLink).toHaveBeenCalledWith(MESSAGE_LINK);
  expect(opened).not.toHaveBeenCalled();
  await page.getByRole("button", { name: "Открыть" }).click();
  await expect.poll(() => opened.mock.calls).toEqual([["https://example.org/", "_blank", "noopener,noreferrer"]]);
});

test("copied words are as far apart as on the page", async () => {
  const places = [
    ["П", 0, 0],
    ["авел", 0.1, 0],
    ["едет", 0.52, 0],
    ["Да", 0, 0.1],
  ] as const;
  const { container } = await show(
    places.map(([text, x, y], order) => ({ text, order, x, y, width: text.length / 10, height: 0.1 })),
  );
  const range = new Range();
  range.selectNodeContents(container);
  expect(documentOf(range).text).toBe("Павел едет\nДа");
});
