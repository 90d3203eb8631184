import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { message } from "../../conversations/testing/sampleRecords.ts";
import { mountThread } from "../testing/mountThread.tsx";

test("a bot's text is formatted by its entities alone, hides its spoiler, and links to nothing unsafe", async () => {
  const entities = [
    { type: "bold", offset: 6, length: 2 },
    { type: "text_link", offset: 6, length: 4, url: "https://example.org/a" },
    { type: "spoiler", offset: 11, length: 5 },
    { type: "italic", offset: 12, length: 2 },
    { type: "text_link", offset: 0, length: 5, url: "javascript:alert(1)" },
  ];
  const data = { entities, reply_markup: { inline_keyboard: [[{ text: "Опасно", url: "javascript:alert(1)" }]] } };
  const fields = { sender_is_virtual: true, body: "**а** сайт тайна" };
  const thread = await mountThread({ messages: [message(1, { ...fields, parts: [{ type: "telegram", data }] })] });

  await expect.element(page.getByRole("button", { name: "Опасно" })).toBeDisabled();
  const row = thread.row("m1");
  expect([...(row?.querySelectorAll("a") ?? [])].map((link) => link.innerHTML)).toEqual(["<strong>са</strong>", "йт"]);
  expect(row?.textContent).toMatch(/\*\*а\*\* сайт Показать скрытый текст\d/);
  await page.getByRole("button", { name: "Показать скрытый текст" }).click();
  expect(row?.textContent).toContain("сайт тайна");
});
